/** Functions for colors from users or the service, which may be invalid. */

/** Returns red, green and blue from 0 to 255, or null for an invalid color. */
export function hexToRgb(color: string | null | undefined): number[] | null {
  const digits = (color ?? '').trim().replace('#', '')
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  if (!/^[\da-f]{6}$/i.test(six)) return null
  return [0, 2, 4].map(at => parseInt(six.slice(at, at + 2), 16))
}

/** Returns the color as "#rrggbb", as styles require it, or undefined if it is invalid. */
export const normalizeHexColor = (color: string | null | undefined): string | undefined =>
  hexToRgb(color)?.reduce((paint, channel) => paint + twoDigits(channel), '#')

const twoDigits = (channel: number) =>
  Math.min(255, Math.max(0, Math.round(channel)))
    .toString(16)
    .padStart(2, '0')

/** Mixes two colors. A `ratio` of 0 returns `color`, 1 returns `other`. */
export function mixHex(color: string, other: string, ratio: number): string {
  const from = hexToRgb(color)
  const to = hexToRgb(other)
  if (!from || !to) return color
  return `#${from.map((channel, at) => twoDigits(channel * (1 - ratio) + to[at]! * ratio)).join('')}`
}
