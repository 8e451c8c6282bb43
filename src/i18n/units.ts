export const MINUTE_MS = 60_000
export const HOUR_MS = 60 * MINUTE_MS
export const DAY_MS = 24 * HOUR_MS

/** Pads a part of a date or time to two digits. */
export const padToTwoDigits = (part: number): string => String(part).padStart(2, '0')
