import Svg from 'react-native-svg'
import {OrbLayers} from './OrbLayers'

/** The orb without letters, for large sizes. */
export const AIEmptyIcon = ({size = 320}: {size?: number}) => (
  <Svg width={size} height={(size * 41) / 44} viewBox="-1 0 66 61.5" pointerEvents="none">
    <OrbLayers />
  </Svg>
)
