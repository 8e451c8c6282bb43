export const TIME_WHEEL_ROW_HEIGHT = 34
/** Limits the steps of a single update, so that a flick doesn't change the time too far. */
export const TIME_WHEEL_MAX_STEPS_PER_UPDATE = 3

/** Converts a drag movement in pixels into whole rows and a remainder. Both are positive for a downward movement. */
export function dragWheel(remainder: number, moved: number): {steps: number; remainder: number} {
  'worklet'
  const limit = (value: number, most: number) => Math.max(-most, Math.min(most, value))
  const distance = remainder + moved
  const steps = limit(Math.trunc(distance / TIME_WHEEL_ROW_HEIGHT), TIME_WHEEL_MAX_STEPS_PER_UPDATE)
  if (steps === 0) return {steps, remainder: distance}
  const left = distance - steps * TIME_WHEEL_ROW_HEIGHT
  return {steps, remainder: limit(left, TIME_WHEEL_ROW_HEIGHT - 1)}
}
