import type {Workspace} from '@/data/types'
import type {ThemePalette} from '@/ui/theme/palettes'

/** The colours of a project's card, readable in both themes whatever the project has stored. */
export interface WorkspaceCardTone {
  background: string
  border: string
  /** Above the card's footer. */
  divider: string
  tagBackground: string
  tagText: string
  text: string
  muted: string
  avatarBackground: string
}

interface Rgb {
  r: number
  g: number
  b: number
}

const DEFAULT_ACCENT = '#C8752A'

/** Takes "#abc" and "aabbcc" as a user may type them. */
export function hexToRgb(color: string | null | undefined): Rgb | null {
  const typed = (color ?? '').trim().replace('#', '')
  const digits = typed.length === 3 ? typed.replace(/./g, '$&$&') : typed
  if (!/^[\da-f]{6}$/i.test(digits)) return null
  const [r, g, b] = [0, 2, 4].map(start => parseInt(digits.slice(start, start + 2), 16))
  return {r: r!, g: g!, b: b!}
}

/** `amount` is the share of `to`. What can't be mixed stays `from`. */
export function mixHex<From extends string | undefined>(
  from: From,
  to: string,
  amount: number,
): From | string {
  const [one, other] = [hexToRgb(from), hexToRgb(to)]
  if (!one || !other) return from
  const mix = (channel: keyof Rgb) => {
    const value = Math.round(one[channel] * (1 - amount) + other[channel] * amount)
    return Math.min(255, Math.max(0, value)).toString(16).padStart(2, '0')
  }
  return `#${mix('r')}${mix('g')}${mix('b')}`
}

export function getWorkspaceCardTone(
  {color, bgColor, borderColor}: Pick<Workspace, 'color' | 'bgColor' | 'borderColor'>,
  {background, ink, text}: Pick<ThemePalette, 'background' | 'ink' | 'text'>,
  isDark: boolean,
): WorkspaceCardTone {
  const accent = color && hexToRgb(color) ? color : DEFAULT_ACCENT
  const tint = (amount: number) => mixHex(accent, background, amount)
  const hasOwn = (own: string | undefined): own is string => !isDark && hexToRgb(own) !== null
  return {
    background: hasOwn(bgColor) ? mixHex(bgColor, background, 0.24) : tint(0.86),
    border: hasOwn(borderColor) ? borderColor : tint(0.68),
    divider: tint(0.55),
    tagBackground: tint(0.78),
    tagText: mixHex(accent, ink, isDark ? 0.62 : 0.38),
    text: ink,
    muted: text,
    avatarBackground: mixHex(accent, ink, 0.16),
  }
}
