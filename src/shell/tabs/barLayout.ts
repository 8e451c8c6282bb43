import {TAB_COLUMNS} from './tabItems'

/** The bar's measures. Whatever has no name of its own here is the same in every layout. */
export interface BarLayout {
  sideInset: number
  maxWidth: number
  /** Above the panel, for the part of the capture button that rises over it. */
  spaceAbove: number
  panelMinHeight?: number
  panelRadius: number
  panelTop: number
  panelSides: number
  cellMinHeight: number
  pill: {width: number; height: number; radius: number; top: number}
  iconGap: number
  cellPadding: number
  icon: number
  label: {fontSize: number; lineHeight: number}
  /** The capture button is round. */
  capture: number
  plus: number
}

const phone: BarLayout = {
  sideInset: 8,
  maxWidth: 448,
  spaceAbove: 32,
  panelRadius: 18,
  panelTop: 8,
  panelSides: 8,
  cellMinHeight: 48,
  pill: {width: 44, height: 28, radius: 12, top: 2},
  iconGap: 3,
  cellPadding: 4,
  icon: 17,
  label: {fontSize: 9, lineHeight: 11},
  capture: 58,
  plus: 24,
}

const tablet: BarLayout = {
  sideInset: 24,
  maxWidth: 720,
  spaceAbove: 7,
  panelMinHeight: 69,
  panelRadius: 16,
  panelTop: 7,
  panelSides: 12,
  cellMinHeight: 52,
  pill: {width: 76, height: 50, radius: 15, top: 0},
  iconGap: 4,
  cellPadding: 4,
  icon: 20,
  label: {fontSize: 11, lineHeight: 13},
  capture: 60,
  plus: 27,
}

const wide: BarLayout = {
  sideInset: 34,
  maxWidth: 916,
  spaceAbove: 9,
  panelMinHeight: 88,
  panelRadius: 18,
  panelTop: 9,
  panelSides: 15,
  cellMinHeight: 67,
  pill: {width: 96, height: 64, radius: 18, top: 0},
  iconGap: 6,
  cellPadding: 5,
  icon: 25,
  label: {fontSize: 14, lineHeight: 17},
  capture: 76,
  plus: 33,
}

export const BAR_LAYOUTS = {phone, tablet, wide}

/** The longest name, a little more than "Календарь" is wide, as a multiple of its letters' size. */
const LONGEST_NAME = 5.6

/** How far letters grow where somebody wants large ones: all alike, and no name touches the next one. */
export function maxLabelFontScale(layout: BarLayout, windowWidth: number): number {
  const {sideInset, maxWidth, panelSides, label} = layout
  const grid = Math.min(windowWidth - 2 * sideInset, maxWidth) - 2 * panelSides
  return Math.max(1, grid / TAB_COLUMNS / (LONGEST_NAME * label.fontSize))
}

/**
 * The AI tab alone uses the room of a larger window; elsewhere the bar stays as on a phone. A page that
 * was enlarged in the browser has few points left, and the names still have to fit.
 */
export function barLayout(routeName: string | undefined, windowWidth: number): BarLayout {
  if (windowWidth < 360) return {...phone, label: {...phone.label, fontSize: windowWidth / 40}}
  if (routeName !== 'ai' || windowWidth < 700) return phone
  return windowWidth < 860 ? tablet : wide
}
