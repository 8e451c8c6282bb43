/*
 * Checks which layers `lockLayers` lets show, with one table row for each situation. A row lists
 * only what differs from an unlocked app with nothing on the screen.
 */
import {lockLayers} from './lockLayers'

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

// With both locks and no error, the PIN flag is true && (false || false), so only the biometric
// layer shows. The error 'cancelled' makes the last part true and adds the PIN.
test.each([
  ['nothing to ask', {}, {}, []],
  ['the offers show', offers, {}, ['biometricSetup', 'pinSetup']],
  ['the tutorial holds the offers back', offers, {holdsPrompts: true}, []],
  ['the settings asked', offers, {holdsPrompts: true, isSettingsOpen: true}, ['pinSetup']],
  ['a forgotten PIN', {...offers, pinSetupMode: 'reset'}, {holdsPrompts: true}, ['pinSetup']],
  ['only a PIN', {pinUnlockRequired: true}, {holdsPrompts: true}, ['pinLock']],
  ['the system’s prompt is open', bothLocks, {}, ['biometricLock']],
  [
    'the prompt was closed',
    {...bothLocks, biometricUnlockError: 'cancelled'},
    {},
    ['biometricLock', 'pinLock'],
  ],
] as const)('%s', (_situation, lock, surroundings, expected) => {
  const layers = lockLayers(
    {...unlocked, ...lock},
    {holdsPrompts: false, isSettingsOpen: false, ...surroundings},
  )
  // Keeps the names of the true flags in key order, so the test also fixes the stacking order.
  expect(Object.entries(layers).flatMap(([name, shows]) => (shows ? name : []))).toEqual(expected)
})
