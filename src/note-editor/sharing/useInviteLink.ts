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
  inviteRoute,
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

/** The invitation in the address, and what its reader can do with it. */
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
  // The request function changes with the user: a sign-in on the open screen asks again.
  useEffect(() => start(), [token, apiFetch, isLocked])

  async function openResource(accepted: ShareInvite) {
    await refreshAll()
    // Not "replace", which would put a second frame of the app above the first.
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
      // Accepted before, perhaps on another device.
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
      await rememberPostAuthRedirect(inviteRoute(path, token))
      router.push('/auth')
    },
    /** No lock lies over an invitation. Once the app is open it leads back here. */
    async unlock() {
      await rememberPostAuthRedirect(inviteRoute(path, token))
      router.dismissTo('/')
    },
    open: () => router.dismissTo(invite ? resourceRoute(invite) : '/workspaces'),
    leave: () => router.dismissTo('/'),
  }
}

export type InviteLinkModel = ReturnType<typeof useInviteLink>
