/*
 * Draws a bell as a single filled path, scaled by its width and coloured with the theme's ink
 * unless a colour is given.
 */
import Svg, {Path} from 'react-native-svg'
import {useColors} from '@/ui/theme/ThemeProvider'

interface BellIconProps {
  /**
   * The width in points. The height follows from the 15 by 16 view box, so a size of 30 gives a
   * height of 32.
   */
  size?: number
  color?: string
}

/** Filled, to stand out among the header's line icons. */
export function BellIcon({size = 16, color}: BellIconProps) {
  const {ink} = useColors()
  return (
    <Svg width={size} height={(size * 16) / 15} viewBox="0 0 15 16">
      <Path
        fill={color ?? ink}
        d="M7.5 .4C4.7 .4 2.6 2.6 2.6 5.4V8.3C2.6 9 2.3 9.6 1.8 10.1L.9 11C.3 11.6 .7 12.7 1.6 12.7H13.4C14.3 12.7 14.7 11.6 14.1 11L13.2 10.1C12.7 9.6 12.4 9 12.4 8.3V5.4C12.4 2.6 10.3 .4 7.5 .4ZM5.1 13.7H9.9A2.4 2 0 0 1 5.1 13.7Z"
      />
    </Svg>
  )
}
