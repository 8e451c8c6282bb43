import {interpolate} from 'react-native-reanimated'
import {TAB_COLUMNS} from './tabItems'

interface PillPose {
  gridWidth: number
  /** The pill's width at rest. */
  restWidth: number
  activeColumn: number
  /** Where the pill is on its way, in columns. */
  progress: number
  /** -1 to the left, 1 to the right, 0 when it stays. */
  direction: number
  /** The push at the start of a move: up to 1 and back to 0. */
  impulse: number
}

/** Centred on its column at rest; on its way it stretches ahead, drifts and flattens a little. */
export function pillGeometry(pose: PillPose) {
  'worklet'
  const {gridWidth, restWidth, activeColumn, progress, direction, impulse} = pose
  const columnWidth = gridWidth / TAB_COLUMNS
  const distance = Math.min(1, Math.abs(progress - activeColumn))
  const stretch = impulse * restWidth * 0.09
  return {
    width: restWidth + stretch,
    left:
      (progress + 0.5) * columnWidth -
      restWidth / 2 -
      (direction < 0 ? stretch : 0) +
      impulse * direction * 2,
    scaleX: interpolate(distance, [0, 0.7, 1], [1, 1.018, 1.006]),
    scaleY: 1 - 0.014 * impulse,
  }
}
