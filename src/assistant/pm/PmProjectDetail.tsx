/*
 * Shows one project in detail: a header with back and refresh buttons, the project's name and
 * goal, and below them the assessment. What fills the lower part depends on the project state: a
 * report if an assessment exists, a loader if work is under way without one, and otherwise a
 * message with a button. The report turns the assessment into rows with the builders from the
 * assessment module and hands them to report sections. Only the folding sections keep state of
 * their own; everything else follows from the props.
 */
import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {createPmProjectState} from '@/data/store/pmState'
import type {PmProjectState} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {Button} from '@/ui/kit/Button'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {StateMessage} from '@/ui/kit/StateMessage'
import {TandeoOrbLoader} from '@/ui/loaders/TandeoOrbLoader'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TruncatedText} from '@/ui/TruncatedText'
import {hexToRgb} from '@/ui/theme/hexColors'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {
  getOutcomeCheckRows,
  buildFactRows,
  buildRecommendationRows,
  type ReportRow,
  buildRiskRows,
  type ShownAssessment,
} from './assessment'
import {pmCopy} from './copy'
import {AssessmentCard} from './AssessmentCard'
import {PhaseCard} from './PhaseCard'
import {ReportSection} from './ReportSection'

/**
 * The state may be undefined for a project that has no entry yet. The component then falls back to
 * a fresh state from createPmProjectState, so the code below can read its fields without checks.
 */
interface PmProjectDetailProps {
  workspace: Workspace
  state: PmProjectState | undefined
  onBack: () => void
  onRefresh: () => void
  onRetryLoad: () => void
  onOpenChat: () => void
}

/** Shows the AI project manager's assessment of one project. */
export function PmProjectDetail({
  workspace,
  state = createPmProjectState(),
  onBack,
  onRefresh,
  onRetryLoad,
  onOpenChat,
}: PmProjectDetailProps) {
  const {status, assessment, error, retryAction} = state
  // The first load and a later refresh count as the same kind of busy: both disable the refresh
  // button and mark an existing assessment as refreshing.
  const isBusy = status === 'loading' || status === 'refreshing'
  // Retry repeats the action that the state names. Only 'refresh' asks for a new assessment; any
  // other value, including a missing one, loads again.
  const retry = retryAction === 'refresh' ? onRefresh : onRetryLoad
  // The order of the cases matters. An existing assessment is checked first, so it stays readable
  // during a refresh and after a failure, with the error shown in its card. The loader and the
  // empty message are reached only when there is no assessment.
  return (
    <View style={styles.detail}>
      <Header isBusy={isBusy} onBack={onBack} onRefresh={onRefresh} />
      <ProjectCard workspace={workspace} />
      {assessment ? (
        <>
          <AssessmentCard
            assessment={assessment}
            isRefreshing={isBusy}
            error={error}
            onRetry={retry}
          />
          <Report assessment={assessment} workspace={workspace} />
          <PrimaryButton label={pmCopy.discussWithAssistant} onPress={onOpenChat} />
        </>
      ) : isBusy ? (
        <Thinking />
      ) : (
        <NoAssessment state={state} onRetry={retry} onCreate={onRefresh} />
      )}
    </View>
  )
}

interface HeaderProps {
  isBusy: boolean
  onBack: () => void
  onRefresh: () => void
}

/**
 * While busy, the refresh button is disabled, shows a small loader in place of its icon and
 * changes its label, so that screen readers learn about the update too. The loader itself is not
 * accessible, because the button's label already speaks for it.
 */
function Header({isBusy, onBack, onRefresh}: HeaderProps) {
  const themed = useThemedStyles(detailStyles)
  const colors = useColors()
  return (
    <View style={styles.header}>
      <Button
        tone="plain"
        icon={ArrowLeft}
        iconSize={19}
        ink={colors.ink}
        label={pmCopy.allProjects}
        onPress={onBack}
        style={styles.back}
        labelStyle={styles.backLabel}
      />
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={isBusy ? pmCopy.assessmentUpdating : pmCopy.refreshAssessment}
        aria-busy={isBusy}
        disabled={isBusy}
        onPress={onRefresh}
        style={({pressed}) => [themed.refresh, pressed && styles.pressed]}
      >
        {isBusy ? (
          <TandeoOrbLoader accessible={false} size={20} />
        ) : (
          <RefreshCw size={18} color={colors.amber} />
        )}
      </Pressable>
    </View>
  )
}

/**
 * Not the card of the project list, which has the same name but lives in its own module. This one
 * is local, can't be pressed and shows only the name and the goal, with a fallback text if the
 * goal is empty.
 */
function ProjectCard({workspace}: {workspace: Workspace}) {
  const themed = useThemedStyles(detailStyles)
  const {name, goal, bgColor, borderColor} = workspace
  // A project's own background colour is light, so its texts are dark even in dark mode.
  const hasOwnColor = hexToRgb(bgColor) !== null
  // Later styles win, so the project's colours replace the theme's. Background and border are
  // checked separately: if hexToRgb returns null for one of them, that one keeps the theme's
  // colour while the other is still applied.
  return (
    <View
      style={[
        themed.project,
        hasOwnColor && {backgroundColor: bgColor},
        hexToRgb(borderColor) !== null && {borderColor},
      ]}
    >
      <TruncatedText
        accessibilityRole="header"
        numberOfLines={2}
        style={[themed.name, hasOwnColor && styles.darkName]}
      >
        {name}
      </TruncatedText>
      <TruncatedText numberOfLines={3} style={[themed.goal, hasOwnColor && styles.darkGoal]}>
        {goal || pmCopy.noGoal}
      </TruncatedText>
    </View>
  )
}

function Report({assessment, workspace}: {assessment: ShownAssessment; workspace: Workspace}) {
  // Both lists are built ahead of the markup because each is used twice: as the rows of its
  // section and, serialised, in the key of that section.
  const checks = getOutcomeCheckRows(assessment)
  const facts = buildFactRows(assessment)
  return (
    <>
      <PhaseCard assessment={assessment} phases={workspace.phases ?? []} />
      <ReportSection title={pmCopy.risks} items={buildRiskRows(assessment)} />
      <ReportSection
        numbered
        title={pmCopy.recommendations}
        items={buildRecommendationRows(assessment)}
      />
      {/* The content is part of the key, so that a changed list is expanded again. */}
      <FoldingSection
        key={`checks ${JSON.stringify(checks)}`}
        checks
        title={pmCopy.outcomeChecks}
        collapseLabel={pmCopy.outcomeChecksLower}
        items={checks}
      />
      <FoldingSection
        key={`facts ${JSON.stringify(facts)}`}
        title={pmCopy.periodFacts}
        collapseLabel={pmCopy.periodFactsLower}
        items={facts}
      />
    </>
  )
}

interface FoldingSectionProps {
  title: string
  collapseLabel: string
  items: readonly ReportRow[]
  checks?: boolean
}

/**
 * Holds the open state that ReportSection expects from its parent. It starts open, and a new key
 * mounts a new instance, which is open again. If a refresh brings identical rows, the key stays
 * the same and a section that the user collapsed remains collapsed.
 */
function FoldingSection(props: FoldingSectionProps) {
  const [isOpen, setOpen] = useState(true)
  return (
    <ReportSection {...props} collapsible expanded={isOpen} onToggle={() => setOpen(!isOpen)} />
  )
}

/**
 * Shown only while busy without an assessment; during a refresh of an existing one, the assessment
 * card signals the progress instead.
 */
const Thinking = () => (
  <StateMessage
    aria-live="polite"
    picture={<TandeoOrbLoader size={80} />}
    title={pmCopy.thinkingTitle}
    text={pmCopy.thinkingText}
    style={styles.state}
  />
)

interface NoAssessmentProps {
  state: PmProjectState
  onRetry: () => void
  onCreate: () => void
}

/**
 * Covers two situations with one layout: a failed attempt, and a project that simply has no
 * assessment. Failure is checked first for title, text and button alike, so the three always
 * match.
 */
function NoAssessment({state, onRetry, onCreate}: NoAssessmentProps) {
  const hasFailed = state.status === 'failed'
  // A failure shows its own error text, or a general one if that is missing or empty. Without a
  // failure, the text depends on whether the state reports too little activity or an assessment
  // can just be created.
  const text = hasFailed
    ? state.error || pmCopy.retryText
    : state.emptyState === 'not_enough_activity'
      ? pmCopy.notEnoughText
      : pmCopy.createFirstText
  // After a failure the button calls the retry action chosen by the parent, which may be a plain
  // reload. Otherwise it creates the first assessment, for which the parent passes its refresh
  // callback.
  return (
    <StateMessage
      aria-live="polite"
      picture={<AIIcon size={40} />}
      title={hasFailed ? pmCopy.failedTitle : pmCopy.notAssessedTitle}
      text={text}
      style={styles.state}
    >
      <PrimaryButton
        label={hasFailed ? pmCopy.retry : pmCopy.createAssessment}
        onPress={hasFailed ? onRetry : onCreate}
      />
    </StateMessage>
  )
}

/**
 * The two dark text colours are fixed instead of coming from the palette, since they must not
 * change with the theme.
 */
const styles = StyleSheet.create({
  detail: {gap: 12},
  header: {flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between', gap: 12},
  back: {paddingLeft: 0, paddingRight: 12},
  backLabel: {fontWeight: '500'},
  pressed: {opacity: 0.72},
  darkName: {color: '#171411'},
  darkGoal: {color: '#5F564D'},
  state: {paddingHorizontal: 20, paddingVertical: 40},
})

/**
 * The refresh button's radius of 22 is half of its 44 by 44 size, which makes it a circle.
 */
const detailStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    refresh: {
      width: 44,
      height: 44,
      borderRadius: 22,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      justifyContent: 'center',
    },
    project: {
      gap: 4,
      padding: 16,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.amberSoft,
      backgroundColor: colors.amberSoft,
    },
    name: {fontSize: 19, lineHeight: 25, fontWeight: '600', color: colors.ink},
    goal: {fontSize: 13, lineHeight: 18, color: colors.text},
  })
