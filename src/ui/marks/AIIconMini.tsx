import Svg, {Circle, Path} from 'react-native-svg'
import {ORB} from './orb'

interface AIIconMiniProps {
  size?: number
  color?: string
}

/** The orb in a single color, for small sizes. */
export const AIIconMini = ({size = 16, color = '#C7782A'}: AIIconMiniProps) => (
  <Svg width={size} height={size} viewBox="0 0 64 60" pointerEvents="none">
    <Path d={ORB.first} fill={color} />
    <Path d={ORB.second} fill={color} />
    <Circle {...ORB.disc} fill={color} />
  </Svg>
)
