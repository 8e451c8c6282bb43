import {useRouter} from 'expo-router'
import {Pressable, StyleSheet, View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {miscCopy} from '@/i18n/miscCopy'
import {CollapsibleContent} from '@/ui/CollapsibleContent'
import {AnimatedChevron} from '@/ui/kit/AnimatedChevron'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useCreateFlows} from '../CreateFlowsProvider'
import {useOnboarding} from '../OnboardingProvider'
import {tutorialCopy} from './copy'
import {OnboardingTaskCard} from './OnboardingTaskCard'
import {isStepDone, type OnboardingStep} from './record'
import {getTutorialStepDestination} from './tutorialStepDestination'

const titleOf = ({title, stepKey}: OnboardingStep) => {
  const titles: Partial<Record<string, string>> = miscCopy.onboarding.steps
  return title?.trim() || (titles[stepKey] ?? stepKey)
}

interface TutorialStepsProps {
  isExpanded: boolean
  onToggle: () => void
}

export function TutorialSteps({isExpanded, onToggle}: TutorialStepsProps) {
  const styles = useThemedStyles(groupStyles)
  const {muted} = useColors()
  const {steps, progress, tickStep} = useOnboarding()
  const openStep = useOpenStep()
  const copy = miscCopy.onboarding
  const tick = (stepKey: string) =>
    tickStep(stepKey).catch((error: unknown) =>
      showErrorAlert(tutorialCopy.tickFailed, error, tutorialCopy.checkConnection),
    )
  const {completed, total} = progress
  return (
    <View
      testID="onboarding-checklist"
      role="group"
      accessibilityLabel={copy.progressA11y(completed, total)}
    >
      <Pressable
        testID="onboarding-group-toggle"
        accessibilityRole="button"
        accessibilityLabel={isExpanded ? copy.collapse : copy.expand}
        aria-expanded={isExpanded}
        onPress={onToggle}
        style={styles.header}
      >
        <AnimatedChevron expanded={isExpanded} color={muted} size={16} />
        <Text numberOfLines={1} style={styles.title}>
          {copy.groupTitle}
        </Text>
        <View style={styles.count}>
          <Text style={styles.countText}>{`${completed}/${total}`}</Text>
        </View>
      </Pressable>
      <CollapsibleContent
        expanded={isExpanded}
        contentStyle={styles.steps}
        allowOverflowWhenExpanded
      >
        {steps.map(step => (
          <OnboardingTaskCard
            key={step.stepKey}
            step={step.stepKey}
            title={titleOf(step)}
            completed={isStepDone(step)}
            onComplete={() => void tick(step.stepKey)}
            onStart={() => openStep(step.stepKey)}
          />
        ))}
      </CollapsibleContent>
      <Text testID="onboarding-progress" style={styles.unseen}>
        {copy.progressShort(completed, total)}
      </Text>
    </View>
  )
}

/** Returns a function that opens the screen or sheet in which a step is done. */
function useOpenStep() {
  const router = useRouter()
  const {openProjectCreation, openQuickCreate, openDayPlan} = useCreateFlows()
  return (stepKey: string) => {
    const destination = getTutorialStepDestination(stepKey)
    if (destination?.open === 'project') openProjectCreation()
    if (destination?.open === 'quickCreate') openQuickCreate(destination.flow)
    if (destination?.open === 'route') router.push(destination.path)
    if (destination?.open === 'dayPlan') {
      router.replace('/')
      openDayPlan()
    }
  }
}

const groupStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {minHeight: 36, flexDirection: 'row', alignItems: 'center', gap: 6},
    title: {flexShrink: 1, fontSize: 15, fontWeight: '600', color: colors.ink},
    count: {
      paddingHorizontal: 8,
      paddingVertical: 2,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
    },
    countText: {fontSize: 12, fontWeight: '600', color: colors.muted},
    steps: {gap: 10, paddingTop: 4, paddingBottom: 6},
    unseen: {position: 'absolute', width: 1, height: 1, overflow: 'hidden', opacity: 0},
  })
