import type {FlashListRef} from '@shopify/flash-list'
import {LayoutAnimation, View, type ViewProps} from 'react-native'

let movingUntil = 0

/** Lets the rows slide to the places that they are about to get, or jump where less motion is wanted. */
export function slideRows(
  duration: number,
  list: Pick<FlashListRef<unknown>, 'prepareForLayoutAnimationRender'> | null,
  isCalm: boolean,
): void {
  movingUntil = performance.now() + duration
  if (isCalm) return
  list?.prepareForLayoutAnimationRender()
  LayoutAnimation.configureNext({duration, update: {type: 'easeInEaseOut'}})
}

/** What a windowed list puts each row in. A touch on a row that is moving was meant for another one. */
export const ListCell = (props: ViewProps) => (
  <View {...props} onStartShouldSetResponderCapture={() => performance.now() < movingUntil} />
)
