import {hexToRgb} from '@/ui/theme/hexColors'

const DEFAULT_COLOR = '#C8752A'

/** A project's colour is whatever somebody typed, so each value may turn out to be none. */
export function colorToRgba(
  color: string | null | undefined,
  alpha: number,
  fallback = DEFAULT_COLOR,
): string {
  const rgb = hexToRgb(color) ?? hexToRgb(fallback) ?? hexToRgb(DEFAULT_COLOR)!
  return `rgba(${rgb.join(', ')}, ${alpha})`
}
