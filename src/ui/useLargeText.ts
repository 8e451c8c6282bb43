import {useWindowDimensions} from 'react-native'

/** Maximum font scale of large titles, so that long words fit in a line. */
export const TITLE_MAX_FONT_SCALE = 1.3

/** Narrower than any phone, so this is a zoomed page in a browser. */
const ZOOMED_PAGE_WIDTH = 300

/** Returns true if the text is so large that elements in a row need a line each. */
export function useLargeText(): boolean {
  const {fontScale, width} = useWindowDimensions()
  return fontScale >= 1.3 || width < ZOOMED_PAGE_WIDTH
}
