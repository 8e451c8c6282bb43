import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useColors} from '../theme/ThemeProvider'
import {ScriptTitle} from './ScriptTitle'

/** A tab's name in the handwritten face, over a stroke of the pen. */
export function UnderlinedTitle({children}: {children: string}) {
  const colors = useColors()
  const {width} = useWindowDimensions()
  return (
    <View style={styles.box}>
      <ScriptTitle
        accessibilityRole="header"
        numberOfLines={1}
        style={[styles.title, width <= 340 && styles.narrow, {color: colors.ink}]}
      >
        {children}
      </ScriptTitle>
      <View style={styles.stroke} />
    </View>
  )
}

const styles = StyleSheet.create({
  box: {flexShrink: 1, minWidth: 0},
  title: {fontFamily: 'CaveatRegular', fontSize: 50, lineHeight: 54},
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
