import type {PinKeyHandlers} from './pinKeyHandlers'

/** Phones use the keypad on the screen. */
export const usePinKeyboardInput = (_keys: PinKeyHandlers) => {}
