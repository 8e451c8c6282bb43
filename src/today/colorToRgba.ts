import {hexToRgb} from '@/ui/theme/hexColors'

const DEFAULT_COLOR = '#C8752A'

/** Project colors are free text, so an invalid color falls back to the default. */
export function colorToRgba(
  color: string | null | undefined,
  alpha: number,
  fallback = DEFAULT_COLOR,
): string {
  const rgb = hexToRgb(color) ?? hexToRgb(fallback) ?? hexToRgb(DEFAULT_COLOR)!
  return `rgba(${rgb.join(', ')}, ${alpha})`
}
