import {getPushPromptState, type PushPromptConditions} from './pushPrompt'

const noOtherPrompts: PushPromptConditions = {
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
  ['no other prompt is open', {}, 'free'],
  ['signed out', {isSignedIn: false, isFirstEntryActive: true}, 'away'],
  ['the first entry is active', {isFirstEntryActive: true, isSettingsOpen: true}, 'withdrawn'],
  ['the tutorial is active', {shouldSuppressPrompts: true}, 'withdrawn'],
  ['the AI question is open', {isAwaitingAiConsent: true}, 'withdrawn'],
  ['the app is locked', {biometricUnlockRequired: true}, 'waiting'],
  ['the settings are open', {isSettingsOpen: true}, 'waiting'],
  ['on the sign-in page', {path: '/auth/login'}, 'waiting'],
  ['on a public booking page', {path: '/book/anna'}, 'waiting'],
  ['the fingerprint question is open', {biometricPromptDismissed: false}, 'waiting'],
  [
    'there is no fingerprint reader',
    {biometricPromptDismissed: false, biometricAvailability: 'unavailable'},
    'free',
  ],
])('state of the push prompt: %s', (_case, change, expected) => {
  expect(getPushPromptState({...noOtherPrompts, ...change})).toBe(expected)
})
