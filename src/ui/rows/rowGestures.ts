import type {ComponentRef} from 'react'
import type {FocusEvent, View} from 'react-native'

/** Not needed on phones, where a swipe never ends with a press. */
export const suppressClickAfterDrag = () => {}

/** On phones, only a keyboard moves the focus. */
export const isKeyboardFocus = (_event: FocusEvent): boolean => true

/** Not needed on phones, where screen readers skip the hidden actions. */
export const putRowActionsLastInTabOrder = (_actions: ComponentRef<typeof View>) => {}
