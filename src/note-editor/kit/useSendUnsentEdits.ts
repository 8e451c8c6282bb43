import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {useRefetchOnReconnect} from '@/data/useRefetchOnReconnect'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getNoteCollaborationSocketUrl} from './socketUrl'
import {unsentEdits} from './unsentEdits'

/** What was written in shared notes offline reaches the others also when nobody opens the notes again. */
export function useSendUnsentEdits() {
  const {user, apiUrl, fingerprint, getRealtimeAccessToken} = useAuth()
  const createNote = useDataSelector(data => data.createNote)
  const send = useLatestCallback(async () => {
    if (!user) return
    const unsent = Object.keys(await unsentEdits.readAll(user.id))
    // An open note sends its own.
    if (unsent.every(noteId => unsentEdits.openNotes.get().includes(noteId))) return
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
        createNote,
        request: socket.request,
      })
    } finally {
      socket.close()
    }
  })
  useRefetchOnReconnect(send)
  // A note may have been closed before the service confirmed its last words.
  useEffect(() => unsentEdits.openNotes.subscribe(() => void send().catch(() => {})), [send])
}
