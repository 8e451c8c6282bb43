/**
 * Callbacks for typing a digit, deleting one and submitting.
 */
export interface PinKeyHandlers {
  onDigit: (digit: string) => void
  onBackspace: () => void
  onSubmit: () => void
}
