import {useWindowDimensions} from 'react-native'

/** True where a row has room for whole names beside its title: in a wide window, on a tablet. */
export const useIsWideScreen = () => useWindowDimensions().width >= 600
