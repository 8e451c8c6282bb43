/*
 * Supplies two blocks that AI panels show when they have no results to display: a centered message
 * for an empty outcome and a row with a spinner for work in progress. Both take ready texts from
 * the caller and share one set of themed styles.
 */
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

/** In the place of results that there aren't. */
export function EmptyState({title, description}: {title: string; description: string}) {
  const themed = useThemedStyles(panelStyles)
  return (
    <View style={styles.empty}>
      <AIIcon size={44} />
      <Text style={themed.title}>{title}</Text>
      <Text style={themed.description}>{description}</Text>
    </View>
  )
}

/**
 * The status role lets assistive technology on the web announce the text without moving focus to
 * it.
 */
export function RunningState({text}: {text: string}) {
  const themed = useThemedStyles(panelStyles)
  const {amber} = useColors()
  return (
    <View role="status" style={themed.running}>
      <ActivityIndicator size="small" color={amber} />
      <Text style={themed.runningText}>{text}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  empty: {minHeight: 170, alignItems: 'center', justifyContent: 'center', gap: 8, padding: 12},
})

/**
 * The running text has flex: 1, so a long message takes the width left beside the spinner and
 * wraps there instead of overflowing the row.
 */
const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      fontSize: 17,
      lineHeight: 22,
      fontWeight: '700',
      textAlign: 'center',
      color: colors.ink,
    },
    description: {fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
    running: {
      minHeight: 72,
      paddingHorizontal: 16,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      borderRadius: radii.lg,
      backgroundColor: colors.amberSoft,
    },
    runningText: {flex: 1, fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.muted},
  })
