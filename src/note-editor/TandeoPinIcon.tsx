import Svg, {Path} from 'react-native-svg'

interface TandeoPinIconProps {
  size?: number
  /** Defaults to the colour of the surrounding text. */
  color?: string
}

/** A tilted push pin, for pinned notes and the pin button. */
export const TandeoPinIcon = ({size = 10, color = 'currentColor'}: TandeoPinIconProps) => (
  <Svg width={size} height={size} viewBox="0 0 10 10" fill="none">
    <Path
      fill={color}
      d="M0 10 2.83 6.22 1.6 5 2.35 4.15 3.95 3.95 5.65 2.25 5.74 1.14 6.88 0 10 3.13 8.86 4.26 7.75 4.35 6.05 6.05 5.85 7.65 5 8.4 3.78 7.17Z"
    />
  </Svg>
)
