/*
 * Derives a card's colours from the workspace's own, replacing missing or invalid ones with mixes
 * of a base colour and a paper white. The text colours are fixed, because the card doesn't follow
 * the theme.
 */
import type {Workspace} from '@/data/types'
import {hexToRgb, mixHex} from '@/ui/theme/hexColors'

const PAPER = '#FFFEFB'
const DEFAULT_COLOR = '#C7782A'

export interface PmCardTone {
  background: string
  border: string
  divider: string
  text: string
  muted: string
}

/** Returns the colours of a project's card. They are light even in dark mode. */
export function getPmWorkspaceCardTone({
  color,
  bgColor,
  borderColor,
}: Pick<Workspace, 'color' | 'bgColor' | 'borderColor'>): PmCardTone {
  const isColor = (value: string | undefined): value is string => hexToRgb(value) !== null
  const base = isColor(color) ? color : DEFAULT_COLOR
  // The number is the share of paper: at 0.86, the red part C7 of the default colour becomes F7.
  return {
    background: isColor(bgColor) ? mixHex(bgColor, PAPER, 0.24) : mixHex(base, PAPER, 0.86),
    border: isColor(borderColor) ? borderColor : mixHex(base, PAPER, 0.68),
    divider: mixHex(base, PAPER, 0.72),
    text: '#171411',
    muted: '#5F564D',
  }
}
