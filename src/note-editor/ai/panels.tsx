import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {StateMessage} from '@/ui/kit/StateMessage'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

/** Title and text of an AI panel without results. */
export const EmptyState = (texts: {title: string; text: string}) => (
  <StateMessage {...texts} picture={<AIIcon size={44} />} style={styles.empty} />
)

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
  empty: {minHeight: 170, justifyContent: 'center', padding: 12},
})

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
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
