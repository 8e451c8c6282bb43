import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AiSheet} from '../aiSheet/AiSheet'
import {todayCopy} from '../copy'
import {AppliedPlanPreview} from './AppliedPlanPreview'
import {getAppliedPlan} from './dayPlan'
import {PlanConfig} from './PlanConfig'
import {PlanErrorState, PlanOutdatedState} from './PlanFailures'
import {PlanGenerating} from './PlanGenerating'
import {shownVariant} from './planner'
import {PlanPreview} from './PlanPreview'
import type {TodayPlanSheetProps} from './sheetProps'
import {usePlanner} from './usePlanner'

/** AI day plan: settings, preview and applying. */
export function TodayPlanSheet(props: TodayPlanSheetProps) {
  const {visible, workspaces, onClose} = props
  const {planner, state} = usePlanner(props)
  const {step, error} = state
  const variant = step === 'preview' ? shownVariant(state) : undefined
  const applied =
    step === 'preview' && !variant ? getAppliedPlan(props.todayPlan, props.tasks) : null
  const isReady = Boolean(variant || applied)
  const {planSheet} = todayCopy
  return (
    <AiSheet
      visible={visible}
      title={planSheet.cardTitle}
      step={step}
      onClose={onClose}
      header={
        <Header
          number={isReady ? 2 : 1}
          title={isReady ? planSheet.previewTitle : planSheet.configTitle}
        />
      }
    >
      {step === 'generating' && <PlanGenerating onCancel={planner.cancelGeneration} />}
      {step === 'error' && (
        <PlanErrorState
          error={error}
          onConfigure={planner.configure}
          onRetry={() => void planner.generatePlan()}
        />
      )}
      {step === 'outdated' && (
        <PlanOutdatedState error={error} onRebuild={() => void planner.discardOutdatedDraft()} />
      )}
      {variant && (
        <PlanPreview planner={planner} state={state} variant={variant} workspaces={workspaces} />
      )}
      {applied && (
        <AppliedPlanPreview
          plan={applied}
          isDeleting={state.isDeleting}
          onRebuild={planner.configure}
          onDelete={() => void planner.resetPlan()}
        />
      )}
      {(step === 'configuring' || (step === 'preview' && !isReady)) && (
        <PlanConfig planner={planner} state={state} workspaces={workspaces} />
      )}
    </AiSheet>
  )
}

function Header({number, title}: {number: number; title: string}) {
  const themed = useThemedStyles(headerStyles)
  return (
    <View style={themed.header}>
      <View style={themed.badge}>
        <Text style={themed.number}>{number}</Text>
      </View>
      <Text accessibilityRole="header" style={themed.title}>
        {title}
      </Text>
    </View>
  )
}

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    header: {flexDirection: 'row', alignItems: 'center', gap: 10},
    badge: {
      width: 28,
      height: 28,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.selectedFill,
    },
    number: {fontSize: 14, fontWeight: '600', color: colors.selectedInk},
    title: {flex: 1, fontSize: 20, lineHeight: 26, fontWeight: '600', color: colors.ink},
  })
