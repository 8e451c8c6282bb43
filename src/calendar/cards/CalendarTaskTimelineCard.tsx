import type {LucideIcon} from 'lucide-react-native'
import Bell from 'lucide-react-native/icons/bell'
import Calendar from 'lucide-react-native/icons/calendar'
import Check from 'lucide-react-native/icons/check'
import Clock from 'lucide-react-native/icons/clock'
import Repeat from 'lucide-react-native/icons/repeat'
import {Pressable, StyleSheet, View} from 'react-native'
import {type CalendarTaskItem, NEUTRAL_WORKSPACE} from '@/data/calendar/items'
import type {Task, Workspace} from '@/data/types'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {
  getTaskPriorityLabel,
  getTaskRecurrenceLabel,
  getTaskReminderCardLabel,
} from '@/tasks/cardLabels'
import {TASK_CARD_PRIORITY_COLORS} from '@/tasks/constants'
import {CompletionBurst} from '@/ui/CompletionBurst'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {TASK_COMPLETION_COLORS as COMPLETION} from '@/ui/theme/taskCompletion'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {useTaskCompletionAnimation} from '@/ui/useTaskCompletionAnimation'
import {getCompletedDayLabel, getDurationLabel, getTaskDateLabels} from './taskCardLabels'
import {useCardWidth} from './useCardWidth'

interface CalendarTaskTimelineCardProps {
  item: CalendarTaskItem
  /** Height of the slot that the card fills; null for the height of its content. */
  height: number | null
  onToggleTask: (task: Task) => void | Promise<unknown>
  useWorkspaceColors?: boolean
}

const FULL_HEIGHT = 56
/** Lower cards get less vertical padding, so that two title lines and the details fit. */
const FULL_PADDING_HEIGHT = 69

/** The card of a task in the timeline. A tap anywhere on it completes the task. */
export function CalendarTaskTimelineCard({
  item,
  height,
  onToggleTask,
  useWorkspaceColors = true,
}: CalendarTaskTimelineCardProps) {
  const themed = useThemedStyles(cardStyles)
  const now = useTaskCardNow()
  const isLarge = useLargeText()
  const task = item.raw
  const {completed} = item
  const {isBursting, press, end} = useTaskCompletionAnimation(completed, () => onToggleTask(task))
  const {isNarrow, isTight, onLayout} = useCardWidth()
  /** True if the next card leaves space for only one line. */
  const isSlim = !isLarge && height !== null && height < FULL_HEIGHT
  const meta = completed || isSlim || isNarrow ? [] : getMeta(task, now)
  const workspace = item.workspace ?? task.workspace
  return (
    <Pressable
      accessibilityRole="checkbox"
      accessibilityLabel={getCardLabel(item, new Date(now))}
      aria-checked={completed || isBursting}
      onPress={press}
      onLayout={onLayout}
      style={[
        themed.card,
        height !== null && height < FULL_PADDING_HEIGHT && styles.tight,
        isSlim && {minHeight: height},
        isLarge && styles.largeCard,
        completed && styles.completedCard,
      ]}
    >
      <Circle task={task} isCompleted={completed} isCompleting={isBursting} onEnd={end} />
      <View style={[styles.main, isLarge && styles.largeMain]}>
        <TruncatedText
          numberOfLines={isSlim ? 1 : meta.length > 0 || isNarrow ? 2 : 3}
          style={[themed.title, completed && styles.completedTitle]}
        >
          {item.title}
        </TruncatedText>
        {meta.length > 0 && (
          <View style={styles.meta}>
            {meta.map(({icon, text}) => (
              <MetaItem key={text} icon={icon} text={text} />
            ))}
          </View>
        )}
      </View>
      {!isNarrow && (
        <View style={[styles.aside, isTight && styles.tightAside, isLarge && styles.largeAside]}>
          {workspace && !isSlim && (
            <WorkspacePill workspace={workspace} isColored={useWorkspaceColors} />
          )}
          <DatePill item={item} now={new Date(now)} isShort={isTight && !isLarge} />
        </View>
      )}
    </Pressable>
  )
}

/** Returns the label that screen readers read instead of the texts inside. */
function getCardLabel(item: CalendarTaskItem, now: Date): string {
  if (item.completed) return `${item.title}, ${getCompletedDayLabel(item.raw, now)}`
  const {day, time} = getTaskDateLabels(item, now)
  const priority = getTaskPriorityLabel(item.raw)
  return [item.title, day, time, item.workspace?.name, priority].filter(Boolean).join(', ')
}

interface MetaFact {
  icon: LucideIcon
  text: string
}

const getMeta = (task: Task, now: number): MetaFact[] =>
  [
    {icon: Clock, text: getDurationLabel(task.durationMinutes)},
    {icon: Bell, text: getTaskReminderCardLabel(task.reminders, now)},
    {icon: Repeat, text: getTaskRecurrenceLabel(task)},
  ].filter((fact): fact is MetaFact => Boolean(fact.text))

function MetaItem({icon: Icon, text}: MetaFact) {
  const themed = useThemedStyles(cardStyles)
  const {faint} = useColors()
  return (
    <View style={[styles.metaItem, useLargeText() && styles.largeMetaItem]}>
      <Icon size={11} color={faint} style={styles.icon} />
      <Text numberOfLines={1} style={themed.metaText}>
        {text}
      </Text>
    </View>
  )
}

const OTHER_PRIORITY_COLOR = '#C8BCAA'

interface CircleProps {
  task: Task
  isCompleted: boolean
  isCompleting: boolean
  onEnd: () => void
}

function Circle({task, isCompleted, isCompleting, onEnd}: CircleProps) {
  const {faint, surface} = useColors()
  const {priority} = task
  const color =
    priority && priority !== 'none'
      ? (TASK_CARD_PRIORITY_COLORS[priority] ?? OTHER_PRIORITY_COLOR)
      : null
  const look =
    isCompleted || isCompleting
      ? {borderColor: COMPLETION.accent, backgroundColor: COMPLETION.accent}
      : {borderColor: color ?? faint, backgroundColor: color ? `${color}20` : surface}
  return (
    <View style={[styles.circle, look]}>
      {isCompleted && <Check size={12} strokeWidth={3} color={COMPLETION.check} />}
      {isCompleting && <CompletionBurst onEnd={onEnd} />}
    </View>
  )
}

function WorkspacePill({workspace, isColored}: {workspace: Workspace; isColored: boolean}) {
  const neutral = useProjectColors(NEUTRAL_WORKSPACE)
  const projectColors = useProjectColors(isColored ? workspace : null)
  const color = projectColors.color ?? neutral.color
  const bgColor = projectColors.bgColor ?? neutral.bgColor
  return (
    <View style={[styles.pill, {backgroundColor: bgColor}]}>
      <View style={[styles.pillDot, {backgroundColor: color}]} />
      <TruncatedText numberOfLines={1} style={[styles.pillText, {color}]}>
        {workspace.name}
      </TruncatedText>
    </View>
  )
}

interface DatePillProps {
  item: CalendarTaskItem
  now: Date
  /** Leaves out the day if there is a time. */
  isShort: boolean
}

function DatePill({item, now, isShort}: DatePillProps) {
  const colors = useColors()
  const isLarge = useLargeText()
  if (item.completed) {
    return (
      <View style={styles.completedDate}>
        <Calendar size={14} color={COMPLETION.completedMeta} style={styles.icon} />
        <Text numberOfLines={1} style={[styles.pillText, {color: COMPLETION.completedMeta}]}>
          {getCompletedDayLabel(item.raw, now)}
        </Text>
      </View>
    )
  }
  const {day, time, isOverdue} = getTaskDateLabels(item, now)
  const ink = isOverdue ? colors.rose : colors.text
  return (
    <View
      style={[
        styles.pill,
        isLarge && styles.largePill,
        {backgroundColor: isOverdue ? colors.roseSoft : colors.cream},
      ]}
    >
      <Calendar size={13} color={ink} style={styles.icon} />
      {!(isShort && time) && (
        <Text numberOfLines={1} style={[styles.pillText, {color: ink}]}>
          {day}
        </Text>
      )}
      {time && <Text style={[styles.time, {color: colors.ink}]}>{time}</Text>}
    </View>
  )
}

const styles = StyleSheet.create({
  tight: {paddingVertical: 2},
  // Completed tasks have the same colours in dark mode.
  completedCard: {backgroundColor: COMPLETION.card, borderColor: COMPLETION.cardBorder},
  completedTitle: {
    color: COMPLETION.completedTitle,
    textDecorationLine: 'line-through',
    textDecorationColor: COMPLETION.titleStrike,
  },
  main: {flex: 1, minWidth: 0, justifyContent: 'center', gap: 4},
  // With large text, project and date wrap below the title.
  largeCard: {flexWrap: 'wrap', rowGap: 4},
  largeMain: {flexBasis: '75%'},
  largeAside: {width: '100%', maxWidth: '100%', paddingLeft: 30, alignItems: 'flex-start'},
  meta: {flexDirection: 'row', flexWrap: 'wrap', columnGap: 8, rowGap: 2},
  metaItem: {maxWidth: 120, flexDirection: 'row', alignItems: 'center', gap: 3},
  largeMetaItem: {maxWidth: '100%'},
  // Without this, browsers shrink the icon next to a long text.
  icon: {flexShrink: 0},
  circle: {
    width: 20,
    height: 20,
    borderRadius: 10,
    borderWidth: 2,
    alignItems: 'center',
    justifyContent: 'center',
  },
  // Leaves enough width for a long word such as “Смонтировать” in the title, even on a narrow
  // phone.
  aside: {maxWidth: '45%', alignItems: 'flex-end', justifyContent: 'center', gap: 4},
  tightAside: {maxWidth: 70},
  pill: {
    maxWidth: '100%',
    minHeight: 22,
    paddingHorizontal: 7,
    paddingVertical: 2,
    borderRadius: 11,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
  },
  largePill: {flexWrap: 'wrap'},
  pillDot: {width: 4, height: 4, borderRadius: 2},
  pillText: {flexShrink: 1, fontSize: 11, fontWeight: '500'},
  time: {fontSize: 11, fontWeight: '500', fontVariant: ['tabular-nums']},
  completedDate: {
    maxWidth: '100%',
    minHeight: 22,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 4,
  },
})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: FULL_HEIGHT,
      paddingHorizontal: 10,
      paddingVertical: 7,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 7,
    },
    title: {fontSize: 14, lineHeight: 18, fontWeight: '500', color: colors.ink},
    metaText: {flexShrink: 1, fontSize: 11, lineHeight: 13, color: colors.muted},
  })
