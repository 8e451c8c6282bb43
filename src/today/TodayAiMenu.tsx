import ArrowUpRight from 'lucide-react-native/icons/arrow-up-right'
import CalendarCheck from 'lucide-react-native/icons/calendar-check'
import {StyleSheet} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AiAction, AiMenu} from '@/ui/AiMenu'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {todayAiCopy} from './aiCopy'

interface TodayAiMenuProps {
  visible: boolean
  hasPlanInput: boolean
  hasNextStepsInput: boolean
  onClose: () => void
  onPlan: () => void
  onNextStep: () => void
}

const DISABLED_OPACITY = 0.42

/**
 * The AI menu of the Today screen. Actions without any input are disabled and say what they need.
 */
export function TodayAiMenu({
  visible,
  hasPlanInput,
  hasNextStepsInput,
  onClose,
  onPlan,
  onNextStep,
}: TodayAiMenuProps) {
  const {amber, violet, muted} = useColors()
  const {bottom} = useSafeAreaInsets()
  const texts = todayAiCopy.aiMenu
  return (
    <AiMenu
      visible={visible}
      closeLabel={todayAiCopy.nextSteps.close}
      bottom={Math.max(bottom + 156, 180)}
      align="flex-end"
      onClose={onClose}
    >
      {!hasPlanInput && !hasNextStepsInput && (
        <Text style={[styles.hint, {color: muted}]}>{texts.disabledHint}</Text>
      )}
      <AiAction
        title={texts.dayPlanTitle}
        description={hasPlanInput ? texts.dayPlanReady : texts.dayPlanNeedsInput}
        icon={CalendarCheck}
        color={amber}
        disabled={!hasPlanInput}
        disabledOpacity={DISABLED_OPACITY}
        onPress={onPlan}
      />
      <AiAction
        title={texts.nextStepsTitle}
        description={hasNextStepsInput ? texts.nextStepsReady : texts.nextStepsNeedsInput}
        icon={ArrowUpRight}
        color={violet}
        disabled={!hasNextStepsInput}
        disabledOpacity={DISABLED_OPACITY}
        onPress={onNextStep}
      />
    </AiMenu>
  )
}

const styles = StyleSheet.create({
  hint: {paddingHorizontal: 10, paddingTop: 10, paddingBottom: 4, fontSize: 12, lineHeight: 17},
})
