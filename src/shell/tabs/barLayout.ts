import {TAB_COLUMNS} from './tabItems'

/** Sizes of the tab bar's parts in points. Sizes that are the same in every layout are in the styles. */
export interface BarLayout {
  sideInset: number
  maxWidth: number
  /** Space above the panel, for the upper part of the capture button. */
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
  /** Diameter of the capture button. */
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

/** Width of the longest label ("Календарь") relative to the font size, with a small margin. */
const LONGEST_LABEL_WIDTH = 5.6

/** Returns the largest scale at which all labels fit their columns, for users with large system fonts. */
export function maxLabelFontScale(layout: BarLayout, windowWidth: number): number {
  const {sideInset, maxWidth, panelSides, label} = layout
  const grid = Math.min(windowWidth - 2 * sideInset, maxWidth) - 2 * panelSides
  return Math.max(1, grid / TAB_COLUMNS / (LONGEST_LABEL_WIDTH * label.fontSize))
}

/**
 * Returns the tab bar's layout. Only the AI tab has larger ones for wide windows. Below 360 points, as in a
 * zoomed browser window, labels shrink to fit.
 */
export function getBarLayout(routeName: string | undefined, windowWidth: number): BarLayout {
  if (windowWidth < 360) return {...phone, label: {...phone.label, fontSize: windowWidth / 40}}
  if (routeName !== 'ai' || windowWidth < 700) return phone
  return windowWidth < 860 ? tablet : wide
}
