/** The bars of a recording, and its times, worked out from what is known of it. */

const BAR_PITCH = 6
const WAVE_HEIGHT = 42
const DAY_SECONDS = 86_400

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))

/** In whole seconds; 0 when it isn't known. What would be longer than a day was told in milliseconds. */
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

/** The mean around a place, the nearest levels counting most. */
function smoothed(levels: readonly number[], centre: number) {
  const weights = [1, 2, 3, 2, 1]
  const sum = weights.reduce(
    (total, weight, index) =>
      total + weight * levels[clamp(centre + index - 2, 0, levels.length - 1)]!,
    0,
  )
  return sum / 9
}

/** How high each bar is, in pixels. There are as many as the width has room for. */
export function barHeights(width: number, levels: readonly number[]): number[] {
  const count = Math.max(1, Math.ceil(Math.max(6, width || 120) / BAR_PITCH))
  const last = levels.length - 1
  return Array.from({length: count}, (_, bar) => {
    if (levels.length < 2 || count === 1) {
      const only = levels.length === 0 ? 0.16 : clamp(levels[0]!, 0.08, 1)
      return Math.max(4, only * WAVE_HEIGHT)
    }
    const place = (bar * last) / (count - 1)
    const before = Math.floor(place)
    const [low, high] = [levels[before]!, levels[Math.min(last, before + 1)]!]
    const base = clamp(low + (high - low) * (place - before), 0.08, 1)
    const amplitude = 0.45 * base + 0.55 * smoothed(levels, Math.round(place))
    return Math.max(4, amplitude * WAVE_HEIGHT)
  })
}

/** "0:05"; an hour reads "60:00". */
export function formatAudioRecordingTime(seconds: number): string {
  const whole = Math.max(0, Math.floor(seconds))
  return `${Math.floor(whole / 60)}:${String(whole % 60).padStart(2, '0')}`
}

export const timeLabel = (current: number, total: number) =>
  [current, total].map(formatAudioRecordingTime).join(' / ')
