import Svg from 'react-native-svg'
import {OrbLayers} from './OrbLayers'

/** The orb alone, large. Its box of 44 × 41 is the marks' own at two thirds, with a little air. */
export const AIEmptyIcon = ({size = 320}: {size?: number}) => (
  <Svg width={size} height={(size * 41) / 44} viewBox="-1 0 66 61.5" pointerEvents="none">
    <OrbLayers />
  </Svg>
)
