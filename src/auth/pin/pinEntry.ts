import type {PinSetupMode} from '../types'

const MIN_LENGTH = 4
export const MAX_PIN_LENGTH = 6

/** A PIN of maximum length is submitted automatically; a shorter one needs the submit key. */
export const canSubmitEntry = (entry: string): boolean =>
  entry.length >= MIN_LENGTH && entry.length < MAX_PIN_LENGTH

type PinFormError =
  | 'mismatch'
  | 'invalid'
  | 'cooldown'
  | 'reauthRequired'
  | 'deviceNotTrusted'
  | 'unavailable'
  | 'unlockFailed'

/** The operation in flight: saving the PIN, or closing the form. */
export type PinFormRequest = {pin: string; currentPin?: string} | 'dismissal'

/** State of the form that sets, changes or removes a PIN. */
export interface PinForm {
  mode: PinSetupMode
  /** The digits typed so far. */
  entry: string
  /** The current PIN, "" until it has been entered. */
  currentPin: string
  /** The new PIN, "" until it has been entered once. */
  newPin: string
  error: PinFormError | null
  request: PinFormRequest | null
}

export type PinFormEvent =
  | {type: 'digit'; digit: string}
  | {type: 'delete'}
  | {type: 'submit'}
  | {type: 'dismiss'}
  | {type: 'done'}
  /** `message` is the error message of the failed request. */
  | {type: 'failed'; message: string}

const SAVE_ERRORS: Record<string, PinFormError> = {
  LOCAL_PIN_REAUTH_REQUIRED: 'reauthRequired',
  LOCAL_PIN_ACCOUNT_MISMATCH: 'deviceNotTrusted',
  LOCAL_PIN_COOLDOWN: 'cooldown',
  LOCAL_PIN_INVALID: 'invalid',
}

export const createPinForm = (mode: PinSetupMode): PinForm => ({
  mode,
  entry: '',
  currentPin: '',
  newPin: '',
  error: null,
  request: null,
})

export const needsCurrentPin = ({mode, currentPin}: PinForm): boolean =>
  (mode === 'change' || mode === 'disable') && currentPin === ''

/** Returns the same object if the event changes nothing. */
export function pinFormReducer(form: PinForm, event: PinFormEvent): PinForm {
  if (event.type === 'done') return createPinForm(form.mode)
  if (event.type === 'failed') {
    if (form.request === 'dismissal') return {...form, request: null, error: 'unlockFailed'}
    return {...createPinForm(form.mode), error: SAVE_ERRORS[event.message] ?? 'unavailable'}
  }
  if (form.request) return form
  switch (event.type) {
    case 'digit': {
      if (form.entry.length >= MAX_PIN_LENGTH) return form
      const typed = {...form, entry: form.entry + event.digit, error: null}
      return typed.entry.length === MAX_PIN_LENGTH ? submit(typed) : typed
    }
    case 'delete':
      return form.entry === '' ? form : {...form, entry: form.entry.slice(0, -1)}
    case 'submit':
      return canSubmitEntry(form.entry) ? submit(form) : form
    case 'dismiss':
      return {...form, request: 'dismissal'}
  }
}

function submit(form: PinForm): PinForm {
  const {mode, entry, currentPin, newPin} = form
  if (mode === 'disable') return {...form, request: {pin: entry}}
  if (needsCurrentPin(form)) return {...form, currentPin: entry, entry: ''}
  if (newPin === '') return {...form, newPin: entry, entry: ''}
  if (newPin !== entry) return {...form, newPin: '', entry: '', error: 'mismatch'}
  return {...form, request: {pin: entry, ...(currentPin !== '' && {currentPin})}}
}

/** Returns the step whose title and text are shown. */
export function getPinFormHeading(form: PinForm): 'disable' | 'current' | 'confirm' | 'setup' {
  if (needsCurrentPin(form)) return form.mode === 'disable' ? 'disable' : 'current'
  return form.newPin === '' ? 'setup' : 'confirm'
}

/** Signing in again allows a new PIN when the current one is forgotten or can't be verified. */
export const canReauthenticate = (form: PinForm): boolean =>
  needsCurrentPin(form) || form.error === 'reauthRequired' || form.error === 'deviceNotTrusted'
