import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/** On the phone a gesture that has begun keeps its finger. */
export const preventTouchScroll =
  (_view: ComponentRef<typeof View>, _isHeld: () => boolean) => () => {}
