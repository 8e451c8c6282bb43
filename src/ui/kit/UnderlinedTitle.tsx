/*
 * Draws a one-line title through ScriptTitle and lays a slightly tilted stroke over its lower
 * edge.
 */
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useColors} from '../theme/ThemeProvider'
import {ScriptTitle} from './ScriptTitle'

interface UnderlinedTitleProps {
  children: string
  /** Font size. Set it if there is little space. */
  size?: number
}

/** A tab's title in the handwritten font, with an underline. */
export function UnderlinedTitle({children, size = 50}: UnderlinedTitleProps) {
  const colors = useColors()
  const {width} = useWindowDimensions()
  // The narrow style comes last, so on windows up to 340 wide the font is 34 with a line of 40,
  // whatever size was given. Otherwise a size of 50 gives a line of 54. ScriptTitle adds 14 of
  // height and takes it off the margin, so the box stays 54 high and the stroke sits near the
  // letters.
  return (
    <View style={styles.box}>
      <ScriptTitle
        accessibilityRole="header"
        numberOfLines={1}
        style={[
          styles.title,
          {fontSize: size, lineHeight: size + 4, color: colors.ink},
          width <= 340 && styles.narrow,
        ]}
      >
        {children}
      </ScriptTitle>
      <View style={styles.stroke} />
    </View>
  )
}

const styles = StyleSheet.create({
  box: {flexShrink: 1, minWidth: 0},
  title: {fontFamily: 'CaveatRegular'},
  narrow: {fontSize: 34, lineHeight: 40},
  stroke: {
    position: 'absolute',
    left: 4,
    bottom: 3,
    width: '70%',
    height: 3,
    borderRadius: 2,
    backgroundColor: 'rgba(198, 154, 91, 0.65)',
    transform: [{rotate: '-1deg'}],
    pointerEvents: 'none',
  },
})
