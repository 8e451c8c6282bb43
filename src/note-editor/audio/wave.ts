/** Computes the bars and time labels of an audio player. */

const BAR_PITCH = 6
const WAVE_HEIGHT = 42
const DAY_SECONDS = 86_400

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

/** Returns whole seconds, or 0 if the duration is unknown. Values above one day are taken as milliseconds. */
export function normalizeDuration(value: unknown): number {
  const duration = Number(value)
  if (!Number.isFinite(duration) || duration <= 0) return 0
  if (duration <= DAY_SECONDS) return Math.floor(duration)
  return duration / 1000 <= DAY_SECONDS ? Math.floor(duration / 1000) : 0
}

export const readLevels = (levels: readonly unknown[]): number[] =>
  levels.map(level => {
    const value = Number(level)
    return clamp(Number.isFinite(value) ? value : 0.1, 0.08, 1)
  })

/** Returns the weighted mean of the levels around an index. */
function smoothed(levels: readonly number[], centre: number) {
  const weights = [1, 2, 3, 2, 1]
  const sum = weights.reduce(
    (total, weight, index) =>
      total + weight * levels[clamp(centre + index - 2, 0, levels.length - 1)]!,
    0,
  )
  return sum / 9
}

/** Returns the height of each bar in pixels, for as many bars as fit into the width. */
export function getBarHeights(width: number, levels: readonly number[]): number[] {
  const count = Math.max(1, Math.ceil(Math.max(6, width || 120) / BAR_PITCH))
  const last = levels.length - 1
  return Array.from({length: count}, (_, bar) => {
    if (levels.length < 2 || count === 1) {
      const only = levels.length === 0 ? 0.16 : clamp(levels[0]!, 0.08, 1)
      return Math.max(4, only * WAVE_HEIGHT)
    }
    const position = (bar * last) / (count - 1)
    const before = Math.floor(position)
    const [low, high] = [levels[before]!, levels[Math.min(last, before + 1)]!]
    const base = clamp(low + (high - low) * (position - before), 0.08, 1)
    const amplitude = 0.45 * base + 0.55 * smoothed(levels, Math.round(position))
    return Math.max(4, amplitude * WAVE_HEIGHT)
  })
}

/** Formats seconds like "0:05". Hours aren't separate: one hour is "60:00". */
export function formatAudioRecordingTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

export const formatPlaybackTime = (current: number, total: number) =>
  [current, total].map(formatAudioRecordingTime).join(' / ')
