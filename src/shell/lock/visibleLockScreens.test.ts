/*
 * Table test for `getVisibleLockScreens`: each row merges its changes into an unlocked state and
 * quiet surroundings, then compares the names of the visible screens.
 */
import {getVisibleLockScreens} from './visibleLockScreens'

const unlocked = {
  biometricSetupPromptVisible: false,
  biometricUnlockRequired: false,
  biometricUnlockError: 'none',
  pinSetupPromptVisible: false,
  pinSetupMode: 'setup',
  pinUnlockRequired: false,
} as const
const offers = {biometricSetupPromptVisible: true, pinSetupPromptVisible: true} as const
const bothLocks = {biometricUnlockRequired: true, pinUnlockRequired: true} as const

// Suppression hides both setup prompts, but open settings or the 'reset' mode bring back the PIN
// setup alone. A required unlock isn't affected by suppression, as the row with only a PIN shows.
test.each([
  ['no prompt', {}, {}, []],
  ['both setup prompts', offers, {}, ['biometricSetup', 'pinSetup']],
  ['the tutorial suppresses setup prompts', offers, {suppressesPrompts: true}, []],
  [
    'PIN setup started in the settings',
    offers,
    {suppressesPrompts: true, isSettingsOpen: true},
    ['pinSetup'],
  ],
  ['a forgotten PIN', {...offers, pinSetupMode: 'reset'}, {suppressesPrompts: true}, ['pinSetup']],
  ['only a PIN', {pinUnlockRequired: true}, {suppressesPrompts: true}, ['pinLock']],
  ['the system’s prompt is open', bothLocks, {}, ['biometricLock']],
  [
    'the prompt was closed',
    {...bothLocks, biometricUnlockError: 'cancelled'},
    {},
    ['biometricLock', 'pinLock'],
  ],
] as const)('%s', (_situation, lock, surroundings, expected) => {
  const layers = getVisibleLockScreens(
    {...unlocked, ...lock},
    {suppressesPrompts: false, isSettingsOpen: false, ...surroundings},
  )
  // `flatMap` drops the empty arrays of hidden screens. The order of the keys matters here,
  // because it stands for bottom to top.
  expect(Object.entries(layers).flatMap(([name, shows]) => (shows ? name : []))).toEqual(expected)
})
