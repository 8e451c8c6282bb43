/*
 * Defines four sets of header sizes and chooses among them by path and window width. The badge
 * position is then computed from the chosen set and the unread count.
 */
import type {ViewStyle} from 'react-native'

/** Sizes of the header's parts in points. */
export interface HeaderLayout {
  compact: boolean
  /**
   * Includes `top` and `bottom`, as padding counts towards a view's height: 65 points with 6 and 3
   * of padding leave 56 for the content.
   */
  height: number
  sides: number
  top: number
  bottom: number
  logo: {width: number; height: number}
  brand: {fontSize: number; lineHeight: number; paddingLeft: number}
  button: {width: number; height: number}
  activity: number
  bell: number
  settings: number
  popoverTop: number
  /**
   * In compact layouts `right` and `top` are not used; the position has fixed values there.
   */
  badge: {right: number; top: number; size: number; fontSize: number; lineHeight: number}
}

const regular: HeaderLayout = {
  compact: false,
  height: 48,
  sides: 14,
  top: 4,
  bottom: 2,
  logo: {width: 20, height: 24},
  brand: {fontSize: 23, lineHeight: 27, paddingLeft: 0},
  button: {width: 44, height: 44},
  activity: 19,
  bell: 16,
  settings: 19,
  popoverTop: 40,
  badge: {right: 0, top: 0, size: 14, fontSize: 9, lineHeight: 11},
}

/**
 * Only the button is narrower, 36 instead of 44 points. The rest follows `regular`, so a change
 * there applies here too.
 */
const compact: HeaderLayout = {...regular, compact: true, button: {width: 36, height: 44}}

const aiTablet: HeaderLayout = {
  compact: false,
  height: 51,
  sides: 24,
  top: 4,
  bottom: 2,
  logo: {width: 34, height: 34},
  brand: {fontSize: 34, lineHeight: 39, paddingLeft: 1},
  button: {width: 46, height: 44},
  activity: 25,
  bell: 23,
  settings: 27,
  popoverTop: 46,
  badge: {right: 4, top: 1, size: 18, fontSize: 12, lineHeight: 14},
}

const aiWide: HeaderLayout = {
  compact: false,
  height: 65,
  sides: 34,
  top: 6,
  bottom: 3,
  logo: {width: 43, height: 43},
  brand: {fontSize: 43, lineHeight: 48, paddingLeft: 2},
  button: {width: 60, height: 52},
  activity: 31,
  bell: 29,
  settings: 33,
  popoverTop: 58,
  badge: {right: 7, top: 1, size: 23, fontSize: 15, lineHeight: 18},
}

export const HEADER_LAYOUTS = {regular, compact, aiTablet, aiWide}

/** Returns the header's sizes. Only the AI tab has larger ones in wide windows. */
export function getHeaderLayout(path: string, windowWidth: number): HeaderLayout {
  // Checked before the path, so the AI tab is compact at 699 points as well and gets its own sizes
  // from 700.
  if (windowWidth < 700) return compact
  if (!path.endsWith('/ai')) return regular
  return windowWidth < 860 ? aiTablet : aiWide
}

/** Returns the position of the unread badge. With more digits it moves outwards, to keep the bell visible. */
export function getBellBadgePosition(
  {badge, compact: isCompact}: HeaderLayout,
  unread: number,
): ViewStyle {
  const {right, top, size} = badge
  if (!isCompact) {
    // A minimum width lets the badge grow with its text. Going from 9 to 10 moves it from `right`
    // to -4, past the button's edge.
    return {top, right: unread > 9 ? -4 : right, minWidth: size, height: size, paddingHorizontal: 4}
  }
  if (unread <= 9) return {top: 5, right: 1, minWidth: size, height: size, paddingHorizontal: 4}
  // From two digits on the width is fixed and the padding dropped: 18 points for 10 to 99, and 21
  // for the three characters of '99+'.
  return {top: 5, right: 0, width: unread > 99 ? 21 : 18, height: 14, paddingHorizontal: 0}
}
