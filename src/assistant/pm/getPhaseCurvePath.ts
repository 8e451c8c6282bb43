/** The height on which the stops stand. */
const CENTRE = 42
const BOW = 7

/** The way between the stops, over a width of 100: it bows up and down in turn. */
export function getPhaseCurvePath(stopCount: number): string {
  const step = 100 / stopCount
  const x = (stop: number) => step / 2 + step * stop
  const bows = Array.from({length: stopCount - 1}, (_, stop) => {
    const bow = CENTRE + (stop % 2 === 0 ? -BOW : BOW)
    return `C ${x(stop) + step / 3} ${bow} ${x(stop + 1) - step / 3} ${bow} ${x(stop + 1)} ${CENTRE}`
  })
  return [`M ${x(0)} ${CENTRE}`, ...bows].join(' ')
}
