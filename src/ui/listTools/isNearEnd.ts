import type {NativeScrollEvent, NativeSyntheticEvent} from 'react-native'

/** Returns whether at most `distance` pixels of the list are left below the visible area. */
export const isNearEnd = (
  {nativeEvent}: NativeSyntheticEvent<NativeScrollEvent>,
  distance: number,
): boolean => {
  const {contentSize, contentOffset, layoutMeasurement} = nativeEvent
  return contentSize.height - contentOffset.y - layoutMeasurement.height <= distance
}
