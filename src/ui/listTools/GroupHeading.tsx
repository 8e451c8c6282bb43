import {Pressable, StyleSheet, View} from 'react-native'
import {AnimatedChevron} from '../small/AnimatedChevron'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

interface GroupHeadingProps {
  label: string
  count: number
  /** Stands right below the list's header. */
  isFirst: boolean
  /** For a group that can be folded away. */
  fold?: {isOpen: boolean; onToggle: () => void}
}

/** Above each group of a tab's list. */
export function GroupHeading({label, count, isFirst, fold}: GroupHeadingProps) {
  const themed = useThemedStyles(headingStyles)
  const {muted} = useColors()
  const style = [styles.heading, !isFirst && styles.next]
  const content = (
    <>
      {fold && <AnimatedChevron expanded={fold.isOpen} color={muted} size={16} />}
      <Text numberOfLines={1} style={themed.label}>
        {label}
      </Text>
      <View style={themed.count}>
        <Text style={themed.countText}>{count}</Text>
      </View>
    </>
  )
  if (!fold) {
    return (
      <View accessible accessibilityRole="header" aria-label={`${label}: ${count}`} style={style}>
        {content}
      </View>
    )
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${label}: ${count}`}
      aria-expanded={fold.isOpen}
      onPress={fold.onToggle}
      style={style}
    >
      {content}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  heading: {minHeight: 28, marginBottom: 8, flexDirection: 'row', alignItems: 'center', gap: 6},
  next: {marginTop: 10},
})

const headingStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {flexShrink: 1, fontSize: 15, fontWeight: '600', color: colors.ink},
    count: {
      minWidth: 20,
      height: 18,
      paddingHorizontal: 6,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    countText: {fontSize: 11, fontWeight: '600', color: colors.muted},
  })
