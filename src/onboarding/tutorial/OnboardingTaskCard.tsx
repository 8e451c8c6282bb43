import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import {systemCopy} from '@/i18n/systemCopy'
import {CompletionBurst} from '@/ui/CompletionBurst'
import {Button} from '@/ui/kit/Button'
import {TruncatedText} from '@/ui/TruncatedText'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useTaskCompletionColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useTaskCompletionAnimation} from '@/ui/useTaskCompletionAnimation'
import {TUTORIAL_ACCENT} from './accent'

interface OnboardingTaskCardProps {
  step: string
  title: string
  completed: boolean
  /** Called after the completion animation, or immediately when a step is reopened. */
  onComplete: () => void
  onStart?: () => void
  allowReopen?: boolean
}

export function OnboardingTaskCard({
  step,
  title,
  completed,
  onComplete,
  onStart,
  allowReopen = false,
}: OnboardingTaskCardProps) {
  const styles = useThemedStyles(cardStyles)
  const completion = useTaskCompletionColors()
  const {isBursting, press, end} = useTaskCompletionAnimation(completed, onComplete)
  const copy = systemCopy.onboardingCard
  const label = !completed ? copy.complete : allowReopen ? copy.reopen : copy.completed
  const isFilled = completed || isBursting

  return (
    <View
      testID={`onboarding-step-${step}`}
      style={[
        styles.card,
        completed && {backgroundColor: completion.card, borderColor: completion.cardBorder},
      ]}
    >
      <Pressable
        testID={`onboarding-step-${step}-checkbox`}
        accessibilityRole="checkbox"
        accessibilityLabel={label(title)}
        aria-checked={completed}
        disabled={(completed && !allowReopen) || isBursting}
        hitSlop={8}
        onPress={press}
        style={[
          styles.check,
          isFilled && {backgroundColor: completion.accent, borderColor: completion.accent},
        ]}
      >
        {completed && <Check size={12} strokeWidth={3} color={completion.check} />}
        {isBursting && <CompletionBurst onEnd={end} />}
      </Pressable>
      <TruncatedText
        testID={`onboarding-step-${step}-title`}
        numberOfLines={2}
        style={[
          styles.title,
          completed && {
            color: completion.completedTitle,
            textDecorationLine: 'line-through',
            textDecorationColor: completion.titleStrike,
          },
        ]}
      >
        {title}
      </TruncatedText>
      {!completed && onStart && (
        <Button
          testID={`onboarding-step-${step}-open`}
          label={copy.startShort}
          accessibilityLabel={copy.start(title)}
          ink="#FFFFFF"
          disabled={isBursting}
          disabledOpacity={1}
          pressedOpacity={0.82}
          hitSlop={6}
          onPress={onStart}
          labelStyle={styles.startLabel}
          style={styles.start}
        />
      )}
    </View>
  )
}

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 54,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingVertical: 8,
      paddingLeft: 14,
      paddingRight: 10,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: radii.lg,
      backgroundColor: colors.surface,
    },
    check: {
      width: 20,
      height: 20,
      alignItems: 'center',
      justifyContent: 'center',
      borderWidth: 1.5,
      borderRadius: 10,
      borderColor: colors.faint,
    },
    title: {flex: 1, fontSize: 15, lineHeight: 20, color: colors.ink},
    start: {
      minHeight: 34,
      paddingHorizontal: 14,
      paddingVertical: 0,
      borderRadius: radii.round,
      backgroundColor: TUTORIAL_ACCENT,
    },
    startLabel: {fontSize: 13},
  })
