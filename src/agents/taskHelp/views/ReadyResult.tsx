import Check from 'lucide-react-native/icons/check'
import LinkIcon from 'lucide-react-native/icons/link'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {miscCopy} from '@/i18n/miscCopy'
import {isSafeUrlScheme, openUntrustedUrl} from '@/platform/openUntrustedUrl'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {ProposedSubtask, TaskHelpRun, TaskHelpSource, TaskHelpStep} from '../run'
import {resolveTaskHelpDependencyLabels} from '../selection'

interface ReadyResultProps {
  run: Pick<TaskHelpRun, 'result'>
  /** IDs of the subtasks that are selected for creation. */
  selected: ReadonlySet<string>
  /** True while subtasks are being created: the selection can't be changed. */
  frozen: boolean
  onToggle: (id: string) => void
}

/** Shows the result of a help run: advice on the task, and subtasks to choose from. */
export function ReadyResult({run: {result}, selected, frozen, onToggle}: ReadyResultProps) {
  const styles = useThemedStyles(resultStyles)
  const copy = miscCopy.helpTask
  if (!result) {
    return (
      <View testID="task-help-ready-result">
        <Text style={styles.text}>{copy.noResult}</Text>
      </View>
    )
  }
  const {explanation, approach, plan, proposedSubtasks, criteria, warnings, sources} = result
  return (
    <View testID="task-help-ready-result" style={styles.result}>
      {explanation && (
        <Section title={copy.explanation} testID="task-help-explanation">
          <Text style={styles.text}>{explanation}</Text>
        </Section>
      )}
      {approach && (
        <Section title={copy.approach} testID="task-help-approach">
          <Text style={styles.text}>{approach}</Text>
        </Section>
      )}
      {plan.length > 0 && (
        <Section title={copy.plan} testID="task-help-plan">
          {plan.map((step, index) => (
            <PlanStep key={step.id} step={step} number={index + 1} plan={plan} />
          ))}
        </Section>
      )}
      {proposedSubtasks.length > 0 && (
        <Section title={copy.proposedSubtasks} testID="task-help-proposed-subtasks">
          {proposedSubtasks.map(subtask => (
            <SubtaskCard
              key={subtask.id}
              subtask={subtask}
              proposals={proposedSubtasks}
              isSelected={selected.has(subtask.id)}
              frozen={frozen}
              onToggle={onToggle}
            />
          ))}
        </Section>
      )}
      {criteria.length > 0 && (
        <Section title={copy.criteria}>
          {criteria.map(text => (
            <Bullet key={text} text={text} />
          ))}
        </Section>
      )}
      {warnings.length > 0 && (
        <Section title={copy.warnings}>
          <View style={styles.warnings}>
            {warnings.map(text => (
              <Bullet key={text} text={text} warning />
            ))}
          </View>
        </Section>
      )}
      {sources.length > 0 && (
        <Section title={copy.sources}>
          {sources.map(source => (
            <Source key={source.id} source={source} />
          ))}
        </Section>
      )}
    </View>
  )
}

interface SectionProps {
  title: string
  testID?: string
  children: ReactNode
}

function Section({title, testID, children}: SectionProps) {
  const styles = useThemedStyles(resultStyles)
  return (
    <View testID={testID} style={styles.section}>
      <Text accessibilityRole="header" style={styles.heading}>
        {title}
      </Text>
      {children}
    </View>
  )
}

interface PlanStepProps {
  step: TaskHelpStep
  /** Number of the step, starting at 1. */
  number: number
  plan: readonly TaskHelpStep[]
}

function PlanStep({step, number, plan}: PlanStepProps) {
  const styles = useThemedStyles(resultStyles)
  return (
    <View style={styles.row}>
      <View style={styles.badge}>
        <Text style={styles.number}>{number}</Text>
      </View>
      <View style={styles.words}>
        <Text style={styles.title}>{step.title}</Text>
        {step.description && <Text style={styles.detail}>{step.description}</Text>}
        <Dependency ids={step.dependsOn} candidates={plan} />
      </View>
    </View>
  )
}

interface SubtaskCardProps {
  subtask: ProposedSubtask
  proposals: readonly ProposedSubtask[]
  isSelected: boolean
  frozen: boolean
  onToggle: (id: string) => void
}

function SubtaskCard({subtask, proposals, isSelected, frozen, onToggle}: SubtaskCardProps) {
  const styles = useThemedStyles(resultStyles)
  const colors = useColors()
  const {excludeSuggestion, includeSuggestion} = miscCopy.helpTask
  const {id, title, description, dependsOn} = subtask
  return (
    <Pressable
      role="checkbox"
      aria-checked={isSelected}
      aria-label={isSelected ? excludeSuggestion(title) : includeSuggestion(title)}
      disabled={frozen}
      onPress={() => onToggle(id)}
      testID={`task-help-subtask-${id}`}
      style={({pressed}) => [
        styles.card,
        isSelected && styles.selectedCard,
        pressed && styles.pressed,
      ]}
    >
      <View style={[styles.box, isSelected && styles.checkedBox]}>
        {isSelected && <Check size={13} color={colors.surface} strokeWidth={3} />}
      </View>
      <View style={styles.words}>
        <Text style={styles.title}>{title}</Text>
        {description && (
          <TruncatedText numberOfLines={2} style={styles.detail}>
            {description}
          </TruncatedText>
        )}
        <Dependency ids={dependsOn} candidates={proposals} />
      </View>
    </Pressable>
  )
}

interface DependencyProps {
  ids: readonly string[]
  candidates: readonly Pick<TaskHelpStep, 'id' | 'title'>[]
}

function Dependency({ids, candidates}: DependencyProps) {
  const styles = useThemedStyles(resultStyles)
  const {dependsOn, unknownDependency} = miscCopy.helpTask
  const labels = resolveTaskHelpDependencyLabels(ids, candidates, unknownDependency)
  if (labels.length === 0) return null
  return <Text style={styles.dependency}>{dependsOn(labels.join(', '))}</Text>
}

function Bullet({text, warning = false}: {text: string; warning?: boolean}) {
  const styles = useThemedStyles(resultStyles)
  const {amber, rose} = useColors()
  return (
    <View style={styles.row}>
      <View style={styles.sign}>
        {warning ? <TriangleAlert size={16} color={rose} /> : <Check size={16} color={amber} />}
      </View>
      <Text style={[styles.text, styles.words]}>{text}</Text>
    </View>
  )
}

/** A source of the result. It is a link only if its URL is safe to open. */
function Source({source: {title, url}}: {source: TaskHelpSource}) {
  const styles = useThemedStyles(resultStyles)
  const {muted, blue} = useColors()
  const isOpenable = isSafeUrlScheme(url)
  return (
    <Pressable
      accessibilityRole={isOpenable ? 'link' : 'text'}
      disabled={!isOpenable}
      hitSlop={6}
      onPress={() => openUntrustedUrl(url)}
      style={({pressed}) => [styles.row, pressed && styles.pressed]}
    >
      <View style={styles.sign}>
        <LinkIcon size={15} color={isOpenable ? blue : muted} />
      </View>
      <TruncatedText
        numberOfLines={2}
        style={[styles.text, styles.words, isOpenable && styles.link]}
      >
        {title}
      </TruncatedText>
    </Pressable>
  )
}

const resultStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    result: {gap: 22},
    section: {gap: 10},
    heading: {fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    text: {fontSize: 15, lineHeight: 21, color: colors.text},
    row: {flexDirection: 'row', alignItems: 'flex-start', gap: 10},
    words: {flex: 1, minWidth: 0, gap: 2},
    title: {fontSize: 15, lineHeight: 21, fontWeight: '500', color: colors.ink},
    detail: {fontSize: 13, lineHeight: 18, color: colors.muted},
    dependency: {fontSize: 13, lineHeight: 18, fontWeight: '500', color: colors.amber},
    badge: {
      width: 22,
      height: 22,
      borderRadius: 11,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    number: {fontSize: 12, fontWeight: '600', color: colors.amber},
    card: {
      padding: 13,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'flex-start',
      gap: 11,
    },
    selectedCard: {borderColor: colors.amber, backgroundColor: colors.amberSoft},
    box: {
      width: 20,
      height: 20,
      marginTop: 1,
      borderRadius: 6,
      borderWidth: 1.5,
      borderColor: colors.faint,
      alignItems: 'center',
      justifyContent: 'center',
    },
    checkedBox: {borderColor: colors.amber, backgroundColor: colors.amber},
    sign: {height: 21, justifyContent: 'center'},
    warnings: {padding: 13, gap: 8, borderRadius: radii.lg, backgroundColor: colors.roseSoft},
    link: {textDecorationLine: 'underline'},
    pressed: {opacity: 0.75},
  })
