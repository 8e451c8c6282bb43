/** Colours that a user or the service has written: any text may stand there. */

/** Red, green and blue from 0 to 255; null for what is no colour. */
export function hexToRgb(color: string | null | undefined): number[] | null {
  const digits = (color ?? '').trim().replace('#', '')
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  if (!/^[\da-f]{6}$/i.test(six)) return null
  return [0, 2, 4].map(at => parseInt(six.slice(at, at + 2), 16))
}

/** As a style takes it, however it was typed: "abc" is a colour to people and not to a screen. */
export const normalizeHexColor = (color: string | null | undefined): string | undefined =>
  hexToRgb(color)?.reduce((paint, channel) => paint + twoDigits(channel), '#')

const twoDigits = (channel: number) =>
  Math.min(255, Math.max(0, Math.round(channel)))
    .toString(16)
    .padStart(2, '0')

/** The colour that lies `ratio` of the way from `color` to `other`. */
export function mixHex(color: string, other: string, ratio: number): string {
  const from = hexToRgb(color)
  const to = hexToRgb(other)
  if (!from || !to) return color
  return `#${from.map((channel, at) => twoDigits(channel * (1 - ratio) + to[at]! * ratio)).join('')}`
}
