import {useLocalSearchParams, usePathname, useRouter} from 'expo-router'
import {useEffect, useEffectEvent, useRef, useState} from 'react'
import {getHttpStatus} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {isUnlockRequired} from '@/auth/lock/isUnlockRequired'
import {rememberPostAuthRedirect} from '@/auth/postAuthRedirect'
import {useDataSelector} from '@/data/context'
import {firstRouteParam} from '@/platform/routeParameter'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {sharingCopy} from './copy'
import {
  acceptShareInvite,
  getShareInvite,
  getInviteRoute,
  resourceRoute,
  type ShareInvite,
} from './inviteLink'

type Phase = 'idle' | 'loading' | 'ready' | 'error'

const isGone = (error: unknown) => [404, 410].includes(getHttpStatus(error) ?? 0)

function getLoadError(error: unknown): string {
  const {unavailable, signInRequired, loadFailed} = sharingCopy.inviteScreen
  if (isGone(error)) return unavailable
  return getHttpStatus(error) === 401 ? signInRequired : loadFailed
}

/** Loads the invitation in the URL, and provides the actions of its screen. */
export function useInviteLink() {
  const token = firstRouteParam(useLocalSearchParams().token)?.trim() ?? ''
  const path = usePathname()
  const router = useRouter()
  const auth = useAuth()
  const {isAuthenticated, isBootstrapping} = auth
  const apiFetch = useApiFetchWithTimeout()
  const isLocked = isUnlockRequired(auth)
  const refreshAll = useDataSelector(data => data.refreshAll)
  const [phase, setPhase] = useState<Phase>('idle')
  const [invite, setInvite] = useState<ShareInvite | null>(null)
  const [error, setError] = useState<string | null>(null)
  const accepting = useSingleFlight()
  const latestLoad = useRef(0)

  async function load() {
    const number = ++latestLoad.current
    const isLatest = () => number === latestLoad.current
    if (!token || isLocked) return
    setPhase('loading')
    setError(null)
    try {
      const found = await getShareInvite(apiFetch, token)
      if (!isLatest()) return
      setInvite(found)
      setPhase('ready')
    } catch (failure) {
      if (!isLatest()) return
      setError(getLoadError(failure))
      setPhase('error')
    }
  }
  const start = useEffectEvent(() => void load())
  // `apiFetch` changes with the user, so signing in on this screen reloads the invitation.
  useEffect(() => start(), [token, apiFetch, isLocked])

  async function openResource(accepted: ShareInvite) {
    await refreshAll()
    // `replace` would open a second copy of the tabs above the first.
    router.dismissTo(resourceRoute(accepted))
  }

  async function accept() {
    setError(null)
    try {
      if (!invite) throw new Error('There is no invitation to accept')
      const accepted: ShareInvite = {
        ...(await acceptShareInvite(apiFetch, invite)),
        status: 'accepted',
      }
      setInvite(accepted)
      await openResource(accepted)
    } catch (failure) {
      // Status 409 means that the invitation was already accepted, for example on another device.
      if (invite && getHttpStatus(failure) === 409) await openResource(invite)
      else {
        const {unavailable, acceptFailed} = sharingCopy.inviteScreen
        setError(isGone(failure) ? unavailable : acceptFailed)
      }
    }
  }

  return {
    token,
    phase,
    invite,
    error,
    isAccepting: accepting.isBusy,
    isBusy: isBootstrapping || (token !== '' && phase === 'loading' && !isLocked),
    isSignedIn: isAuthenticated,
    isLocked,
    load,
    accept: () => accepting.run(accept),
    async signIn() {
      await rememberPostAuthRedirect(getInviteRoute(path, token))
      router.push('/auth')
    },
    /**
     * This screen can be opened while the app is locked. `unlock` opens the app's lock screen, which leads back here.
     */
    async unlock() {
      await rememberPostAuthRedirect(getInviteRoute(path, token))
      router.dismissTo('/')
    },
    open: () => router.dismissTo(invite ? resourceRoute(invite) : '/workspaces'),
    leave: () => router.dismissTo('/'),
  }
}

export type InviteLinkModel = ReturnType<typeof useInviteLink>
