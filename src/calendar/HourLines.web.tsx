import {memo} from 'react'
import Svg, {Path} from 'react-native-svg'
import {useColors} from '@/ui/theme/ThemeProvider'
import type {HourLinesProps} from './dayTimeline'

/** Renders all lines as two SVG paths instead of one view per line. */
export const HourLines = memo(function HourLines({hours, height}: HourLinesProps) {
  const {border} = useColors()
  const line = (hour: number) => `M0 ${hour * height + 0.5}H4000`
  const halves = Array.from({length: hours}, (_, hour) => line(hour + 0.5))
  return (
    <Svg width="100%" height={hours * height + 1} pointerEvents="none">
      <Path d={Array.from({length: hours + 1}, (_, hour) => line(hour)).join('')} stroke={border} />
      <Path d={halves.join('')} stroke={border} strokeDasharray="3 4" />
    </Svg>
  )
})
