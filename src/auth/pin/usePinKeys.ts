export interface PinKeys {
  onDigit: (digit: string) => void
  onBackspace: () => void
  onSubmit: () => void
}

/** A phone has the keypad on the screen. */
export const usePinKeys = (_keys: PinKeys) => {}
