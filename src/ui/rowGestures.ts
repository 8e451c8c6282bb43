import type {FocusEvent} from 'react-native'

/** On the phone a swipe never ends as a press. */
export const dropClickOfDrag = () => {}

/** On the phone only a keyboard moves the focus. */
export const isKeyboardFocus = (_event: FocusEvent): boolean => true
