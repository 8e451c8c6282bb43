import {Slot} from 'expo-router'
import {renderRouter, screen} from 'expo-router/testing-library'
import {Text} from '@/ui/Text'
import {AuthProvider, useAuth} from './AuthProvider'

// The native crypto module isn't available in tests.
jest.mock('@/platform/crypto', () => ({
  deviceCrypto: {randomUUID: () => '0b2f7a52-6a1c-4d5e-9f00-1c2d3e4f5a6b'},
}))

function Probe() {
  const {isBootstrapping, isAuthenticated, fingerprint} = useAuth()
  return (
    <Text>{`${isBootstrapping ? 'starting' : 'ready'} ${isAuthenticated} ${fingerprint.length}`}</Text>
  )
}

test('a device without a session ends up on the sign-in route', async () => {
  await renderRouter(
    {
      _layout: () => (
        <AuthProvider>
          <Probe />
          <Slot />
        </AuthProvider>
      ),
      index: () => <Text>inside</Text>,
      auth: () => <Text>sign in</Text>,
    },
    {initialUrl: '/'},
  )
  expect(await screen.findByText('sign in')).toBeTruthy()
  expect(screen.getByText('ready false 36')).toBeTruthy()
})
