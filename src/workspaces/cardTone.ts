import type {Workspace} from '@/data/types'
import {hexToRgb, mixHex} from '@/ui/theme/hexColors'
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

const DEFAULT_ACCENT = '#C8752A'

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
