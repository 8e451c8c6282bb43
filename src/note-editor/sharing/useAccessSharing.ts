import {useEffect, useMemo, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useRecord} from '@/data/context'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {createAccessSharing, canManageSharing, type SharingUser} from './accessSharing'
import {createShareApi, type ShareKind} from './shareApi'
import {shareInviteUrl} from './shareInviteUrl'

interface SharedResource extends Omit<SharingUser, 'userId'> {
  visible: boolean
  kind: ShareKind
  resourceId: string
}

/** Loads the access list whenever the sheet opens. Another resource or user resets the state. */
export function useAccessSharing({visible, kind, resourceId, ...rest}: SharedResource) {
  const {user} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const userId = user?.id
  const owner = {...rest, userId}
  const getOwner = useLatestCallback(() => owner)
  // `apiFetch` changes with the user.
  const sharing = useMemo(
    () => createAccessSharing(createShareApi(apiFetch, kind, resourceId), getOwner, shareInviteUrl),
    [apiFetch, kind, resourceId, getOwner],
  )
  useEffect(() => {
    if (!visible) return undefined
    sharing.open()
    return () => sharing.close()
  }, [visible, sharing])
  // When somebody joins or leaves, the service also updates the note or workspace, so reload the list then.
  const version = useRecord(kind, resourceId)?.serverUpdatedAt
  useEffect(() => void sharing.refresh(), [sharing, version])
  const state = useSyncExternalStore(sharing.subscribe, sharing.get, sharing.get)
  return {state, sharing, userId, canManage: canManageSharing(state.access, owner)}
}

export type AccessSharingModel = ReturnType<typeof useAccessSharing>
