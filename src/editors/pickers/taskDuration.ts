import {formatDuration} from '@/i18n/durations'
import {taskEditorCopy} from '../copy'

/** The durations that the picker offers, in minutes. */
export const TASK_DURATION_PRESETS = [15, 30, 60, 90, 120] as const
export const MAX_TASK_DURATION_HOURS = 99
export const MAX_TASK_DURATION_MINUTES = 55

const MAX_TOTAL = MAX_TASK_DURATION_HOURS * 60 + MAX_TASK_DURATION_MINUTES
const MINUTE_STEP = 5
/** Durations are shown in working days of eight hours. */
const WORKDAY_MINUTES = 8 * 60

const clampWhole = (value: unknown, most: number) =>
  typeof value === 'number' && Number.isFinite(value)
    ? Math.max(0, Math.min(most, Math.floor(value)))
    : 0

export const clampTaskDurationHours = (hours: unknown): number =>
  clampWhole(hours, MAX_TASK_DURATION_HOURS)

export const clampTaskDurationMinutes = (minutes: unknown): number =>
  clampWhole(minutes, MAX_TASK_DURATION_MINUTES)

/** Returns the nearest minute on the wheel. */
export const normalizeTaskDurationMinuteWheelValue = (minutes: unknown): number =>
  Math.round(clampTaskDurationMinutes(minutes) / MINUTE_STEP) * MINUTE_STEP

/** Splits a duration for the wheels. Minutes above the last row are rounded down: 119 becomes 1:55, not 2:00. */
export function getTaskDurationParts(total: unknown): {hours: number; minutes: number} {
  const whole = clampWhole(total, MAX_TOTAL)
  return {
    hours: Math.floor(whole / 60),
    minutes: normalizeTaskDurationMinuteWheelValue(whole % 60),
  }
}

export const getTaskDurationTotal = (hours: unknown, minutes: unknown): number =>
  clampTaskDurationHours(hours) * 60 + clampTaskDurationMinutes(minutes)

export const isTaskDurationPreset = (total: number): boolean =>
  TASK_DURATION_PRESETS.some(preset => preset === total)

/** Returns the text of the duration chip. */
export function formatTaskDuration(minutes: number | null | undefined): string {
  if (!minutes || minutes < 0) return taskEditorCopy.duration
  if (minutes % WORKDAY_MINUTES === 0) return taskEditorCopy.durationDays(minutes / WORKDAY_MINUTES)
  return formatDuration(minutes)
}
