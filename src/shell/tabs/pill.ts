import {interpolate} from 'react-native-reanimated'
import {TAB_COLUMNS} from './tabItems'

interface PillPose {
  gridWidth: number
  /** The pill's width at rest. */
  restWidth: number
  activeColumn: number
  /** Current position of the animated pill, in columns. */
  progress: number
  /** -1: moving left, 1: moving right, 0: not moving. */
  direction: number
  /** Strength of the stretch at the start of a move: rises to 1 and returns to 0. */
  impulse: number
}

/**
 * Returns the pill's size and position: centred in its column at rest, slightly stretched in the direction
 * of a move.
 */
export function getPillGeometry(pose: PillPose) {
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
