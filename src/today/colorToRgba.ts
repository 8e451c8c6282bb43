const DEFAULT_COLOR = '#C8752A'

function readHexColor(color: string | null | undefined): number[] | null {
  const digits = (color ?? '').trim().replace('#', '')
  const six = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits
  if (!/^[\da-f]{6}$/i.test(six)) return null
  return [0, 2, 4].map(at => parseInt(six.slice(at, at + 2), 16))
}

/** A project's colour is whatever somebody typed, so each value may turn out to be none. */
export function colorToRgba(
  color: string | null | undefined,
  alpha: number,
  fallback = DEFAULT_COLOR,
): string {
  const rgb = readHexColor(color) ?? readHexColor(fallback) ?? readHexColor(DEFAULT_COLOR)!
  return `rgba(${rgb.join(', ')}, ${alpha})`
}
