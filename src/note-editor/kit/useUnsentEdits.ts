import {useAuth} from '@/auth/AuthProvider'
import {useReadWhenConnected} from '@/data/useReadWhenConnected'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getNoteCollaborationSocketUrl} from './socketUrl'
import {unsentEdits} from './unsentEdits'

/** What was written in shared notes offline reaches the others also when nobody opens the notes again. */
export function useUnsentEdits() {
  const {user, apiUrl, fingerprint, getRealtimeAccessToken} = useAuth()
  const send = useLatestCallback(async () => {
    if (!user || Object.keys(await unsentEdits.readAll(user.id)).length === 0) return
    const [{openCollaborationSocket}, {sendUnsentEdits}, accessToken] = await Promise.all([
      import('../page/collaborationSocket'),
      import('./sendUnsentEdits'),
      getRealtimeAccessToken(),
    ])
    const nothing = () => {}
    const socket = openCollaborationSocket(
      getNoteCollaborationSocketUrl(apiUrl),
      {accessToken, fingerprint},
      {onConnect: nothing, onDisconnect: nothing, onRefuse: nothing, onEvent: nothing},
    )
    try {
      await sendUnsentEdits(user.id, {
        edits: unsentEdits,
        storage: keyValueStore,
        request: socket.request,
      })
    } finally {
      socket.close()
    }
  })
  useReadWhenConnected(send)
}
