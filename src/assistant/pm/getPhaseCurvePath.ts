/** Vertical position of the stops. */
const STOP_Y = 42
const BEND = 7

/** Returns an SVG path through all stops, 100 units wide, that bends up and down in turn. */
export function getPhaseCurvePath(stopCount: number): string {
  const step = 100 / stopCount
  const x = (stop: number) => step / 2 + step * stop
  const bows = Array.from({length: stopCount - 1}, (_, stop) => {
    const bow = STOP_Y + (stop % 2 === 0 ? -BEND : BEND)
    return `C ${x(stop) + step / 3} ${bow} ${x(stop + 1) - step / 3} ${bow} ${x(stop + 1)} ${STOP_Y}`
  })
  return [`M ${x(0)} ${STOP_Y}`, ...bows].join(' ')
}
