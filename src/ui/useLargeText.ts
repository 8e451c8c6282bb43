import {useWindowDimensions} from 'react-native'

/** How far a title grows that is large already: a long word has to fit in its line. */
export const TITLE_MAX_FONT_SCALE = 1.3

/** No phone is as narrow: a browser enlarges the whole page, which then has fewer points. */
const ENLARGED_PAGE = 300

/** True where the letters are so large that what stands side by side needs a line of its own each. */
export function useLargeText(): boolean {
  const {fontScale, width} = useWindowDimensions()
  return fontScale >= 1.3 || width < ENLARGED_PAGE
}
