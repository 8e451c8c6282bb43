import type {ComponentRef} from 'react'
import type {FocusEvent, View} from 'react-native'

/** On the phone a swipe never ends as a press. */
export const suppressClickAfterDrag = () => {}

/** On the phone only a keyboard moves the focus. */
export const isKeyboardFocus = (_event: FocusEvent): boolean => true

/** A screen reader passes over what lies under a row. */
export const moveActionsAfterRow = (_actions: ComponentRef<typeof View>) => {}
