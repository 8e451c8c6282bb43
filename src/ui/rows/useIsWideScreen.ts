import {useWindowDimensions} from 'react-native'

/** Returns true on tablets and in wide windows, where rows can show full names beside the title. */
export const useIsWideScreen = () => useWindowDimensions().width >= 600
