import type {PinKeyHandlers} from './pinKeyHandlers'

/** A phone has the keypad on the screen. */
export const usePinKeyboardInput = (_keys: PinKeyHandlers) => {}
