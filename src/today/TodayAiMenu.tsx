import ArrowUpRight from 'lucide-react-native/icons/arrow-up-right'
import CalendarCheck from 'lucide-react-native/icons/calendar-check'
import type {LucideIcon} from 'lucide-react-native'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {ModalWindow} from '@/ui/ModalWindow'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayCopy} from './copy'

interface TodayAiMenuProps {
  visible: boolean
  hasPlanInput: boolean
  hasNextStepsInput: boolean
  onClose: () => void
  onPlan: () => void
  onNextStep: () => void
}

/** What the AI can do with the day; what has nothing to work on says what it needs. */
export function TodayAiMenu({
  visible,
  hasPlanInput,
  hasNextStepsInput,
  onClose,
  onPlan,
  onNextStep,
}: TodayAiMenuProps) {
  const themed = useThemedStyles(menuStyles)
  const {amber, violet} = useColors()
  const {bottom} = useSafeAreaInsets()
  const texts = todayCopy.aiMenu
  return (
    <ModalWindow transparent visible={visible} animationType="fade" onRequestClose={onClose}>
      <View style={[styles.layer, {paddingBottom: Math.max(bottom + 156, 180)}]}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={todayCopy.nextSteps.close}
          onPress={onClose}
          style={styles.backdrop}
        />
        <View style={themed.panel}>
          {!hasPlanInput && !hasNextStepsInput && (
            <Text style={themed.hint}>{texts.disabledHint}</Text>
          )}
          <AiAction
            title={texts.dayPlanTitle}
            description={hasPlanInput ? texts.dayPlanReady : texts.dayPlanNeedsInput}
            icon={CalendarCheck}
            color={amber}
            disabled={!hasPlanInput}
            onPress={onPlan}
          />
          <AiAction
            title={texts.nextStepsTitle}
            description={hasNextStepsInput ? texts.nextStepsReady : texts.nextStepsNeedsInput}
            icon={ArrowUpRight}
            color={violet}
            disabled={!hasNextStepsInput}
            onPress={onNextStep}
          />
        </View>
      </View>
    </ModalWindow>
  )
}

interface AiActionProps {
  title: string
  description: string
  icon: LucideIcon
  /** Six hex digits after "#": their tints get two more. */
  color: string
  disabled: boolean
  onPress: () => void
}

function AiAction({title, description, icon: Icon, color, disabled, onPress}: AiActionProps) {
  const themed = useThemedStyles(menuStyles)
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      onPress={onPress}
      style={({pressed}) => [styles.action, pressed && styles.pressed, disabled && styles.disabled]}
    >
      <View style={[styles.tile, {backgroundColor: `${color}16`, borderColor: `${color}2d`}]}>
        <Icon size={21} strokeWidth={1.9} color={color} />
      </View>
      <View style={styles.texts}>
        <Text numberOfLines={1} style={themed.title}>
          {title}
        </Text>
        <Text numberOfLines={2} style={themed.description}>
          {description}
        </Text>
      </View>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  layer: {flex: 1, paddingHorizontal: 16, alignItems: 'flex-end', justifyContent: 'flex-end'},
  backdrop: {...StyleSheet.absoluteFill, backgroundColor: 'rgba(16, 17, 18, 0.12)'},
  action: {padding: 10, flexDirection: 'row', alignItems: 'center', gap: 12},
  pressed: {opacity: 0.78},
  disabled: {opacity: 0.42},
  tile: {
    width: 42,
    height: 42,
    borderRadius: 13,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  texts: {flex: 1, minWidth: 0, gap: 2},
})

const menuStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      width: '100%',
      maxWidth: 420,
      padding: 6,
      borderRadius: radii.xl,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      elevation: 8,
    },
    hint: {
      paddingHorizontal: 10,
      paddingTop: 10,
      paddingBottom: 4,
      fontSize: 12,
      lineHeight: 17,
      color: colors.muted,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    description: {fontSize: 12, lineHeight: 16, color: colors.muted},
  })
