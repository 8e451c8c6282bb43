/*
 * Derives the colours of a workspace card from the workspace's stored colours and the current
 * theme palette. One accent is chosen first, and most of the other colours are mixtures of it with
 * the theme's background or ink. Stored background and border colours are used only in light mode.
 */
import type {Workspace} from '@/data/types'
import {hexToRgb, mixHex} from '@/ui/theme/hexColors'
import type {ThemePalette} from '@/ui/theme/palettes'

/** Colours of a workspace card, readable in light and dark mode whatever colours the workspace has. */
export interface WorkspaceCardTone {
  background: string
  border: string
  /** Colour of the line above the footer. */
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
  // A missing, empty or unparsable colour falls back to the default accent, so the mixtures below
  // start from a valid one.
  const accent = color && hexToRgb(color) ? color : DEFAULT_ACCENT
  // The amount is the share of the theme background: tint(0.86) keeps 14 percent of the accent, so
  // a larger number gives a fainter colour.
  const tint = (amount: number) => mixHex(accent, background, amount)
  const isUsable = (stored: string | undefined): stored is string =>
    !isDark && hexToRgb(stored) !== null
  return {
    background: isUsable(bgColor) ? mixHex(bgColor, background, 0.24) : tint(0.86),
    border: isUsable(borderColor) ? borderColor : tint(0.68),
    divider: tint(0.55),
    tagBackground: tint(0.78),
    tagText: mixHex(accent, ink, isDark ? 0.62 : 0.38),
    text: ink,
    muted: text,
    avatarBackground: mixHex(accent, ink, 0.16),
  }
}
