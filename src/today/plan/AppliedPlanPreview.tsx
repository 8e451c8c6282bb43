import {StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {todayCopy} from '../copy'
import {type AppliedPlan, getPlanDurationText} from './dayPlan'
import {planCardStyles} from './planCardStyles'
import {PlanTaskSections} from './PlanTaskSections'

const REASONS_SHOWN = 3

interface AppliedPlanPreviewProps {
  plan: AppliedPlan
  isDeleting: boolean
  onRebuild: () => void
  onDelete: () => void
}

/** Shows the applied day plan. */
export function AppliedPlanPreview({
  plan,
  isDeleting,
  onRebuild,
  onDelete,
}: AppliedPlanPreviewProps) {
  const card = useThemedStyles(planCardStyles)
  const {planSheet} = todayCopy
  const duration = getPlanDurationText(plan.estimatedMinutes)
  return (
    <>
      <View style={card.card}>
        <View style={styles.words}>
          <Text accessibilityRole="header" style={card.title}>
            {planSheet.planTitle}
          </Text>
          <Text style={card.headline}>{plan.headline}</Text>
          {duration !== '' && <Text style={card.text}>{duration}</Text>}
        </View>
        {plan.reasons.length > 0 && (
          <View style={styles.words}>
            {plan.reasons.slice(0, REASONS_SHOWN).map((reason, place) => (
              <Text key={place} style={card.text}>
                {reason}
              </Text>
            ))}
          </View>
        )}
        <PlanTaskSections groups={plan} />
      </View>
      <View style={styles.buttons}>
        <PrimaryButton
          variant="outline"
          label={planSheet.rebuild}
          onPress={onRebuild}
          style={styles.half}
        />
        <PrimaryButton
          variant="danger"
          label={isDeleting ? planSheet.deleting : planSheet.deletePlan}
          loading={isDeleting}
          onPress={onDelete}
          style={styles.half}
        />
      </View>
    </>
  )
}

const styles = StyleSheet.create({
  words: {gap: 4},
  buttons: {flexDirection: 'row', gap: 10},
  half: {flex: 1},
})
