import {StyleSheet, View} from 'react-native'
import Svg, {Path} from 'react-native-svg'
import {useColors} from '@/ui/theme/ThemeProvider'

/** Sizes in the month grid, in points. */
export const DAY_HEIGHT = 54
export const NUMBER_SIZE = 36
export const NUMBER_TOP = 3
const DOT = 4
const DOT_DISTANCE = DOT + 3
const DOTS_TOP = NUMBER_TOP + NUMBER_SIZE + 3

interface MonthLinesProps {
  width: number
  /** The dot colours of each day, week by week. */
  dots: readonly (readonly string[])[]
  /** Index of the selected day. Its dots are all in one faint colour. */
  selected: number
}

/** Draws all lines and dots of a month with one path per colour instead of seven views per day. */
export function MonthLines({width, dots, selected}: MonthLinesProps) {
  const {cream, faint} = useColors()
  const dayWidth = width / 7
  const height = (dots.length / 7) * DAY_HEIGHT
  const paths = new Map<string, string>()
  dots.forEach((colors, day) => {
    const middle = ((day % 7) + 0.5) * dayWidth
    const y = Math.floor(day / 7) * DAY_HEIGHT + DOTS_TOP + DOT / 2
    colors.forEach((color, at) => {
      const x = middle + (at - (colors.length - 1) / 2) * DOT_DISTANCE
      const ink = day === selected ? faint : color
      // A line of almost no length with round caps is a dot.
      paths.set(ink, `${paths.get(ink) ?? ''}M${x.toFixed(1)} ${y}h.01`)
    })
  })
  const columns = [1, 2, 3, 4, 5, 6].map(column => `M${(column * dayWidth).toFixed(1)} 0v${height}`)
  const rows = dots.flatMap((_, day) =>
    day % 7 === 6 ? `M0 ${((day + 1) / 7) * DAY_HEIGHT - 0.5}h${width}` : [],
  )
  return (
    <View style={styles.below}>
      <Svg width={width} height={height}>
        <Path d={[...columns, ...rows].join('')} stroke={cream} />
        {[...paths].map(([color, path]) => (
          <Path key={color} d={path} stroke={color} strokeWidth={DOT} strokeLinecap="round" />
        ))}
      </Svg>
    </View>
  )
}

const styles = StyleSheet.create({below: {position: 'absolute', pointerEvents: 'none'}})
