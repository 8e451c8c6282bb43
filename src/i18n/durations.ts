import {systemCopy} from './systemCopy'

interface DurationTexts {
  minutes: (minutes: number) => string
  hours: (hours: number) => string
  hoursMinutes: (hours: number, minutes: number) => string
}

/** Formats minutes as "45 min", "2 h" or "1 h 30 min". `texts` can replace the wording. */
export function formatDuration(
  total: number,
  texts: DurationTexts = systemCopy.calendarLogic,
): string {
  const [hours, minutes] = [Math.floor(total / 60), total % 60]
  if (hours === 0) return texts.minutes(minutes)
  return minutes === 0 ? texts.hours(hours) : texts.hoursMinutes(hours, minutes)
}
