import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/** Not needed on phones, where scrolling can't interrupt an active gesture. */
export const preventTouchScroll =
  (_view: ComponentRef<typeof View>, _isHeld: () => boolean) => () => {}
