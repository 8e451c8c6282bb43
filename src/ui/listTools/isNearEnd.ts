import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'

/** Whether at most so many points of a list are left below what is in view. */
export const isNearEnd = (
  {nativeEvent}: NativeSyntheticEvent<NativeScrollEvent>,
  distance: number,
): boolean => {
  const {contentSize, contentOffset, layoutMeasurement} = nativeEvent
  return contentSize.height - contentOffset.y - layoutMeasurement.height <= distance
}
