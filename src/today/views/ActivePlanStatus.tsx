import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {Pressable, StyleSheet, View} from 'react-native'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TruncatedText} from '@/ui/TruncatedText'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayCopy} from '../copy'
import type {DayPlanSummary} from '../plan/dayPlan'

interface ActivePlanStatusProps {
  summary: DayPlanSummary
  onPress: () => void
}

/** Shows the day plan's status in one line. */
export function ActivePlanStatus({summary, onPress}: ActivePlanStatusProps) {
  const themed = useThemedStyles(cardStyles)
  const {muted} = useColors()
  const {status, taskCount} = summary
  return (
    <Pressable
      accessibilityRole="button"
      onPress={onPress}
      style={({pressed}) => [themed.card, pressed && styles.pressed]}
    >
      <AIIcon size={30} />
      <View style={styles.texts}>
        <TruncatedText numberOfLines={1} style={themed.title}>
          {todayCopy.planSheet.cardTitle}
        </TruncatedText>
        <TruncatedText numberOfLines={1} style={themed.status}>
          {status === 'applied'
            ? todayCopy.summary.taskCount(taskCount)
            : todayCopy.summary[status]}
        </TruncatedText>
      </View>
      <ChevronRight size={18} color={muted} />
    </Pressable>
  )
}

const styles = StyleSheet.create({texts: {flex: 1, minWidth: 0}, pressed: {opacity: 0.78}})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 54,
      paddingHorizontal: 12,
      paddingVertical: 8,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    title: {fontSize: 14, lineHeight: 18, fontWeight: '600', color: colors.ink},
    status: {fontSize: 12, lineHeight: 16, color: colors.muted},
  })
