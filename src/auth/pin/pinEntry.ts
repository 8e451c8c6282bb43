import type {PinSetupMode} from '../types'

const MIN_LENGTH = 4
export const MAX_PIN_LENGTH = 6

/** An entry shorter than the longest PIN waits for the submit key. */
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

/** What the form waits for: the session takes the PIN, or lets the form go. */
export type PinFormRequest = {pin: string; currentPin?: string} | 'dismissal'

/** The steps that set, change or remove a PIN. */
export interface PinForm {
  mode: PinSetupMode
  /** The digits typed so far. */
  entry: string
  /** Held until the new PIN is there; "" while none is. */
  currentPin: string
  /** Held until it has been repeated; "" while none is. */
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
  /** `message` is that of the error with which the request failed. */
  | {type: 'failed'; message: string}

const SAVE_ERRORS: Record<string, PinFormError> = {
  LOCAL_PIN_REAUTH_REQUIRED: 'reauthRequired',
  LOCAL_PIN_ACCOUNT_MISMATCH: 'deviceNotTrusted',
  LOCAL_PIN_COOLDOWN: 'cooldown',
  LOCAL_PIN_INVALID: 'invalid',
}

export const startPinForm = (mode: PinSetupMode): PinForm => ({
  mode,
  entry: '',
  currentPin: '',
  newPin: '',
  error: null,
  request: null,
})

export const needsCurrentPin = ({mode, currentPin}: PinForm): boolean =>
  (mode === 'change' || mode === 'disable') && currentPin === ''

/** Gives the same object back when the event changes nothing. */
export function pinFormReducer(form: PinForm, event: PinFormEvent): PinForm {
  if (event.type === 'done') return startPinForm(form.mode)
  if (event.type === 'failed') {
    if (form.request === 'dismissal') return {...form, request: null, error: 'unlockFailed'}
    return {...startPinForm(form.mode), error: SAVE_ERRORS[event.message] ?? 'unavailable'}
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

/** Which texts head the present step. */
export function getPinFormHeading(form: PinForm): 'disable' | 'current' | 'confirm' | 'setup' {
  if (needsCurrentPin(form)) return form.mode === 'disable' ? 'disable' : 'current'
  return form.newPin === '' ? 'setup' : 'confirm'
}

/** Signing in again leads past a PIN that is unknown, or that can't be changed otherwise. */
export const canReauthenticate = (form: PinForm): boolean =>
  needsCurrentPin(form) || form.error === 'reauthRequired' || form.error === 'deviceNotTrusted'
