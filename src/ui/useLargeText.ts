import {useWindowDimensions} from 'react-native'

/** True where the letters are so large that what stands side by side needs a line of its own each. */
export const useLargeText = () => useWindowDimensions().fontScale >= 1.3
