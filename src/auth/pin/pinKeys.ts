/**
 * Callbacks that receive digits, deletions and the submit action.
 */
export interface PinKeys {
  onDigit: (digit: string) => void
  onBackspace: () => void
  onSubmit: () => void
}
