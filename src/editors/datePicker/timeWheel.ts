export const TIME_WHEEL_ROW_HEIGHT = 34
/** A faster move drops the rest, so that no flick runs away with the time. */
export const TIME_WHEEL_MAX_STEPS_PER_UPDATE = 3

/** Turns a move of the finger into whole rows and what is left of it, both downwards. */
export function dragWheel(remainder: number, moved: number): {steps: number; remainder: number} {
  'worklet'
  const limit = (value: number, most: number) => Math.max(-most, Math.min(most, value))
  const distance = remainder + moved
  const steps = limit(Math.trunc(distance / TIME_WHEEL_ROW_HEIGHT), TIME_WHEEL_MAX_STEPS_PER_UPDATE)
  if (steps === 0) return {steps, remainder: distance}
  const left = distance - steps * TIME_WHEEL_ROW_HEIGHT
  return {steps, remainder: limit(left, TIME_WHEEL_ROW_HEIGHT - 1)}
}
