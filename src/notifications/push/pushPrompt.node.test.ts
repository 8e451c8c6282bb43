import {getPushPromptState, type PushPromptConditions} from './pushPrompt'

const settled: PushPromptConditions = {
  isSignedIn: true,
  isBootstrapping: false,
  isFirstEntryActive: false,
  shouldSuppressPrompts: false,
  isAwaitingAiConsent: false,
  isSettingsOpen: false,
  path: '/tasks',
  biometricAvailability: 'available',
  biometricEnabled: false,
  biometricPromptDismissed: true,
  biometricSetupPromptVisible: false,
  biometricUnlockRequired: false,
  isBiometricAuthenticating: false,
  pinSetupPromptVisible: false,
}

test.each<[string, Partial<PushPromptConditions>, string]>([
  ['everything else is settled', {}, 'free'],
  ['signed out', {isSignedIn: false, isFirstEntryActive: true}, 'away'],
  ['the first entry runs', {isFirstEntryActive: true, isSettingsOpen: true}, 'withdrawn'],
  ['the tutorial runs', {shouldSuppressPrompts: true}, 'withdrawn'],
  ['the AI question is open', {isAwaitingAiConsent: true}, 'withdrawn'],
  ['a lock waits', {biometricUnlockRequired: true}, 'waiting'],
  ['the settings are open', {isSettingsOpen: true}, 'waiting'],
  ['at a sign-in', {path: '/auth/login'}, 'waiting'],
  ['a stranger’s booking page', {path: '/book/anna'}, 'waiting'],
  ['the fingerprint question is open', {biometricPromptDismissed: false}, 'waiting'],
  [
    'there is no fingerprint reader',
    {biometricPromptDismissed: false, biometricAvailability: 'unavailable'},
    'free',
  ],
])('asking for notifications: %s', (_case, change, expected) => {
  expect(getPushPromptState({...settled, ...change})).toBe(expected)
})
