import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {useRefetchOnReconnect} from '@/data/useRefetchOnReconnect'
import {keyValueStore} from '@/platform/keyValue'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getNoteCollaborationSocketUrl} from './socketUrl'
import {unsentEdits} from './unsentEdits'

/**
 * Sends unsent edits of closed shared notes in the background, so that they arrive even if nobody reopens the notes.
 */
export function useSendUnsentEdits() {
  const {user, apiUrl, fingerprint, getRealtimeAccessToken} = useAuth()
  const createNoteFromCopy = useDataSelector(data => data.createNoteFromCopy)
  const send = useLatestCallback(async () => {
    if (!user) return
    const unsent = Object.keys(await unsentEdits.readAll(user.id))
    // Open notes send their edits themselves.
    if (unsent.every(noteId => unsentEdits.openNotes.get().includes(noteId))) return
    const [{openCollaborationSocket}, {sendUnsentEdits}, accessToken] = await Promise.all([
      import('../page/collaborationSocket'),
      import('./sendUnsentEdits'),
      getRealtimeAccessToken(),
    ])
    const ignore = () => {}
    const socket = openCollaborationSocket(
      getNoteCollaborationSocketUrl(apiUrl),
      {accessToken, fingerprint},
      {onConnect: ignore, onDisconnect: ignore, onRefuse: ignore, onEvent: ignore},
    )
    try {
      await sendUnsentEdits(user.id, {
        edits: unsentEdits,
        storage: keyValueStore,
        createNoteFromCopy,
        request: socket.request,
      })
    } finally {
      socket.close()
    }
  })
  useRefetchOnReconnect(send)
  // A note may have been closed before the service confirmed its last edits.
  useEffect(() => unsentEdits.openNotes.subscribe(() => void send().catch(() => {})), [send])
}
