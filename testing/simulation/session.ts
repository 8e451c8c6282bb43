/** The real session of the app on a simulated device, which can expire, be locked and change its user. */
import type {Service, ServiceRequest} from '../../service/types'
import {type StoreSession, pickStoreSession} from '@/data/store/dependencies'
import {createSessionDevice, type createDeviceClock} from '../sessionDevice'

const PIN = '2580'

/** Returns the user ID in the request's access token. */
export function getRequestUserId({headers}: ServiceRequest): string | undefined {
  const claims = headers.authorization?.split('.')[1]
  if (!claims) return undefined
  return (JSON.parse(Buffer.from(claims, 'base64url').toString()) as {sub: string}).sub
}

interface Surroundings {
  /** The service without network faults. */
  service: Service
  /** The service as seen by the device, with network faults. */
  faultyService: Service
  clock: ReturnType<typeof createDeviceClock>
  password: string
  onChange: (facts: StoreSession, userId: string | null) => void
  onLockedRequest: (request: ServiceRequest) => void
}

export function createDeviceSession(surroundings: Surroundings) {
  const {service, faultyService, clock, password} = surroundings
  /** Signing in bypasses the network faults, since a user would retry until it works. */
  let isSigningIn = false
  const device = createSessionDevice(
    {
      ...faultyService,
      handle(request) {
        if (isSigningIn) return service.handle(request)
        if (session?.get().pinUnlockRequired) surroundings.onLockedRequest(request)
        return faultyService.handle(request)
      },
    },
    {},
    clock,
  )
  let session: Awaited<ReturnType<typeof device.start>> | undefined

  const consent = {
    hasAiConsent: false,
    requestAiConsent: async () => false,
    markAiConsentMissing: () => {},
  }
  const facts = () => pickStoreSession({...consent, ...session!.get()})

  return {
    facts,
    isLocked: () => session!.get().pinUnlockRequired,
    async start() {
      const startedSession = await device.start()
      session = startedSession
      startedSession.subscribe(() => {
        if (session === startedSession)
          surroundings.onChange(facts(), startedSession.get().user?.id ?? null)
      })
    },
    kill: () => device.lastRun().kill(),
    setAppState: device.setAppState,

    async signIn(email: string) {
      isSigningIn = true
      await session!.get().loginWithEmail(email, password)
      isSigningIn = false
    },
    signOut: () => session!.get().logout(),
    setPin: () => session!.get().setPin(PIN),
    unlock: () => session!.get().unlockWithPin(PIN),
  }
}
