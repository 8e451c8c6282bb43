/**
 * Checks that the phone and browser versions of the device APIs behave alike. The phone's run in Jest with
 * native stubs, the browser's in Chromium.
 */
import type {
  AuthBrowser,
  AuthBrowserResult,
  BiometricKind,
  Biometrics,
  DeviceCrypto,
  KeyValueStore,
  Links,
  SecureStore,
} from '@/platform/types'

export interface TestedDevice {
  keyValueStore: KeyValueStore
  secureStore: SecureStore
  deviceCrypto: DeviceCrypto
  biometrics: Biometrics
  authBrowser: AuthBrowser
  links: Links
  /** Configures the stubs of the device and the system. */
  hasReader: (reader: {kinds: BiometricKind[]; enrolled: boolean; result: string}) => void
  /** Sets the URL to which the sign-in page redirects; undefined when the user closes it. */
  signInEndsAt: (url: string | undefined) => void
  openApp: (url: string) => void
}

interface DeviceCheck {
  name: string
  /** The result must be serializable as JSON. */
  run: (device: TestedDevice) => Promise<unknown>
  expected: unknown
}

const LARGE = 'Задача ✓ '.repeat(2_500_000)

async function exerciseStore(store: KeyValueStore) {
  const key = 'tandeo.check-1'
  const seen = [await store.getItem(key)]
  await store.removeItem(key)
  for (const value of ['первое', '']) {
    await store.setItem(key, value)
    seen.push(await store.getItem(key))
  }
  await store.removeItem(key)
  return [...seen, await store.getItem(key)]
}

const hex = (bytes: Uint8Array) =>
  Array.from(bytes, byte => byte.toString(16).padStart(2, '0')).join('')

const prompt = {message: 'Войти в Tandeo', cancelLabel: 'Отмена'}
const signIn = ({authBrowser}: TestedDevice): Promise<AuthBrowserResult> =>
  authBrowser.openAuthSession('https://provider.example/', 'tandeomobile://auth-callback')

export const deviceChecks: readonly DeviceCheck[] = [
  {
    name: 'a value is stored, replaced and removed',
    run: ({keyValueStore}) => exerciseStore(keyValueStore),
    expected: [null, 'первое', '', null],
  },
  {
    name: 'a secret is stored, replaced and removed',
    run: ({secureStore}) => exerciseStore(secureStore),
    expected: [null, 'первое', '', null],
  },
  {
    name: 'a secret isn’t in the key-value store',
    async run({keyValueStore, secureStore}) {
      await secureStore.setItem('token', 'secret', {thisDeviceOnly: true})
      return [
        await keyValueStore.getItem('token'),
        await secureStore.getItem('token', {thisDeviceOnly: true}),
      ]
    },
    expected: [null, 'secret'],
  },
  {
    name: 'a document of tens of megabytes is stored completely',
    async run({keyValueStore}) {
      await keyValueStore.setItem('document', LARGE)
      return (await keyValueStore.getItem('document')) === LARGE
    },
    expected: true,
  },
  {
    name: 'ids and random bytes differ each time',
    async run({deviceCrypto}) {
      const ids = Array.from({length: 20}, () => deviceCrypto.randomUUID())
      const isId = /^[\da-f]{8}-[\da-f]{4}-4[\da-f]{3}-[89ab][\da-f]{3}-[\da-f]{12}$/
      const bytes = [deviceCrypto.randomBytes(16), deviceCrypto.randomBytes(16)].map(hex)
      return [
        ids.every(id => isId.test(id)),
        new Set(ids).size,
        new Set(bytes).size,
        bytes[0]!.length,
      ]
    },
    expected: [true, 20, 2, 32],
  },
  {
    name: 'biometric authentication succeeds, or fails with the system’s reason',
    async run({biometrics, hasReader}) {
      hasReader({kinds: ['fingerprint'], enrolled: true, result: 'success'})
      const known = [
        await biometrics.hasHardware(),
        await biometrics.isEnrolled(),
        await biometrics.supportedKinds(),
        await biometrics.authenticate(prompt),
      ]
      hasReader({kinds: ['face'], enrolled: false, result: 'lockout'})
      return [
        ...known,
        await biometrics.isEnrolled(),
        await biometrics.supportedKinds(),
        await biometrics.authenticate(prompt),
      ]
    },
    expected: [
      true,
      true,
      ['fingerprint'],
      {success: true},
      false,
      ['face'],
      {success: false, error: 'lockout'},
    ],
  },
  {
    name: 'a provider’s page returns its redirect URL, or “cancel” if closed',
    async run(device) {
      device.signInEndsAt('tandeomobile://auth-callback?code=1')
      const completed = await signIn(device)
      device.signInEndsAt(undefined)
      return [completed, await signIn(device)]
    },
    expected: [{type: 'success', url: 'tandeomobile://auth-callback?code=1'}, {type: 'cancel'}],
  },
  {
    name: 'a URL that opens the app is received until unsubscribing',
    async run({links, openApp}) {
      const received: string[] = []
      const stop = links.subscribe(url => received.push(url))
      openApp('tandeomobile://tasks')
      stop()
      openApp('tandeomobile://notes')
      return received
    },
    expected: ['tandeomobile://tasks'],
  },
]
