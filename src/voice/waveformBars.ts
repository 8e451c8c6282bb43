const DEFAULT_COUNT = 30
const SILENCE = 0.08

/**
 * Returns one level per bar: the latest ones, or interpolated ones if there are fewer levels than
 * bars.
 */
export function resampleLevels(levels: readonly number[], barCount = 0): readonly number[] {
  const count =
    barCount !== 0 && Number.isFinite(barCount) ? Math.max(1, Math.round(barCount)) : DEFAULT_COUNT
  if (levels.length >= count) return levels.slice(-count)
  const last = levels.length - 1
  return Array.from({length: count}, (_, place) => {
    const position = (place / Math.max(1, count - 1)) * Math.max(0, last)
    const before = Math.floor(position)
    const level = levels[before] ?? SILENCE
    const next = levels[Math.min(last, before + 1)] ?? level
    return level + (next - level) * (position - before)
  })
}
