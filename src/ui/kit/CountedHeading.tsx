/*
 * Draws a heading text with a number in a badge beside it, colored by the current theme. The count
 * is only displayed, so the caller must keep it in step with its list.
 */
import {StyleSheet, View} from 'react-native'
import {Text} from '../Text'
import {radii, type ThemePalette} from '../theme/palettes'
import {useThemedStyles} from '../theme/ThemeProvider'

/** Heading of a list in a sheet, with the number of rows. */
export function CountedHeading({text, count}: {text: string; count: number}) {
  const styles = useThemedStyles(headingStyles)
  return (
    <View style={styles.heading}>
      <Text accessibilityRole="header" style={styles.text}>
        {text}
      </Text>
      <View style={styles.badge}>
        <Text style={styles.count}>{count}</Text>
      </View>
    </View>
  )
}

/**
 * The minimum width equals the height, so a short count gets a badge as wide as it is tall. A
 * longer one widens it, with 7 of padding on each side.
 */
const headingStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {flexDirection: 'row', alignItems: 'center', gap: 8},
    text: {fontSize: 17, lineHeight: 22, fontWeight: '600', color: colors.ink},
    badge: {
      minWidth: 24,
      height: 24,
      paddingHorizontal: 7,
      borderRadius: radii.round,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    count: {fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.muted},
  })
