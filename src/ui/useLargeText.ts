import {useWindowDimensions} from 'react-native'

/** How far a title grows that is large already: a long word has to fit in its line. */
export const LARGEST_TITLE = 1.3

/** True where the letters are so large that what stands side by side needs a line of its own each. */
export const useLargeText = () => useWindowDimensions().fontScale >= 1.3
