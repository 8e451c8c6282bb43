/*
 * Tests the PIN form as a pure state machine, without rendering. Each case writes a user's input
 * and the results of requests as a short string, which `enterKeys` feeds to `pinFormReducer` one
 * event at a time. The final state and the heading derived from it are then compared with the
 * case.
 */
import type {PinSetupMode} from '../types'
import {getPinFormHeading, createPinForm, pinFormReducer, type PinForm} from './pinEntry'

/** Digits are typed, "<" deletes, "+" submits, "-" dismisses. "ok" and "!CODE" are results of the request. */
function enterKeys(mode: PinSetupMode, keys: string): PinForm {
  // Spaces match nothing and only separate the steps for the reader. An empty string gives null,
  // hence the fallback.
  const events = keys.match(/\d|<|\+|-|ok|![A-Z_]+/g) ?? []
  return events.reduce((form, key) => {
    if (/\d/.test(key)) return pinFormReducer(form, {type: 'digit', digit: key})
    if (key === '<') return pinFormReducer(form, {type: 'delete'})
    if (key === '+') return pinFormReducer(form, {type: 'submit'})
    if (key === '-') return pinFormReducer(form, {type: 'dismiss'})
    if (key === 'ok') return pinFormReducer(form, {type: 'done'})
    // The code without "!" is the error message. DISK_FULL has no entry in `SAVE_ERRORS`, so it
    // gives `unavailable` after a save, but `unlockFailed` after a dismissal.
    return pinFormReducer(form, {type: 'failed', message: key.slice(1)})
  }, createPinForm(mode))
}

// Columns are name, mode, keys, expected heading and expected fields. In "1234+ 123456" the second
// entry has no "+", because its sixth digit submits it.
test.each<[string, PinSetupMode, string, string, Partial<PinForm>]>([
  ['three digits are too few', 'setup', '123+', 'setup', {entry: '123'}],
  ['the sixth digit submits', 'setup', '123456', 'confirm', {newPin: '123456', entry: ''}],
  ['a deleted digit is typed again', 'reset', '<1235<4+', 'confirm', {newPin: '1234'}],
  ['the same PIN twice', 'setup', '1234+ 1234+', 'confirm', {request: {pin: '1234'}}],
  [
    'two different PINs',
    'setup',
    '1234+ 123456',
    'setup',
    {newPin: '', entry: '', error: 'mismatch'},
  ],
  ['the next digit clears the error', 'setup', '1234+ 123456 1', 'setup', {error: null}],
  ['nothing is typed while saving', 'setup', '1234+ 1234+ 5<', 'confirm', {entry: '1234'}],
  [
    'changing the PIN asks for the current one first',
    'change',
    '1111+',
    'setup',
    {currentPin: '1111'},
  ],
  [
    'a mismatch doesn’t ask for the current PIN again',
    'change',
    '1111+ 2222+ 3333+ 2222+ 2222+',
    'confirm',
    {request: {pin: '2222', currentPin: '1111'}},
  ],
  [
    'a wrong current PIN restarts the form',
    'change',
    '1111+ 2222+ 2222+ !LOCAL_PIN_INVALID',
    'current',
    {currentPin: '', newPin: '', error: 'invalid', request: null},
  ],
  ['one entry removes the PIN', 'disable', '1111+', 'disable', {request: {pin: '1111'}}],
  ['the device can’t store it', 'setup', '1234+1234+!DISK_FULL', 'setup', {error: 'unavailable'}],
  ['a failed dismissal', 'setup', '123-!DISK_FULL', 'setup', {entry: '123', error: 'unlockFailed'}],
  ['setting the PIN resets the form', 'setup', '1234+1234+ok', 'setup', createPinForm('setup')],
])('%s', (_situation, mode, keys, step, expected) => {
  const form = enterKeys(mode, keys)
  // Compares just the listed fields, also inside `request`.
  expect(form).toMatchObject(expected)
  expect(getPinFormHeading(form)).toBe(step)
})
