import type {PinKeys} from './pinKeys'

/** A phone has the keypad on the screen. */
export const usePinKeys = (_keys: PinKeys) => {}
