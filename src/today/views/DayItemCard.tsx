import {StyleSheet, View} from 'react-native'
import {CalendarTimelineCard} from '@/calendar/cards/CalendarTimelineCard'
import type {CalendarEventItem} from '@/data/calendar/items'
import type {Workspace} from '@/data/types'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {TimelineStatus} from '../todayTimeline'
import type {CardRow} from '../todayRows'
import type {TodayScreenModel} from '../useTodayScreen'

/** Data and actions that all cards of a list share. */
export interface DayItemCardContext extends Pick<TodayScreenModel, 'taskActions' | 'eventActions'> {
  workspaces: readonly Workspace[]
  calendarEventItemsById: ReadonlyMap<string, CalendarEventItem>
}

const EVENT_HEIGHT = 52

/** Renders a task or event card, with a "Now" or "Next" label if marked. */
export function DayItemCard({
  row: {record, mark},
  cards,
}: {
  row: CardRow
  cards: DayItemCardContext
}) {
  return (
    <View style={styles.row}>
      {mark && <TodayStatusPill status={mark} />}
      {record.kind === 'task' ? (
        <TaskListCard task={record.raw} workspaces={cards.workspaces} {...cards.taskActions} />
      ) : (
        <EventCard item={cards.calendarEventItemsById.get(record.id)} cards={cards} />
      )}
    </View>
  )
}

const EventCard = ({
  item,
  cards,
}: {
  item: CalendarEventItem | undefined
  cards: DayItemCardContext
}) =>
  item ? (
    <CalendarTimelineCard
      item={item}
      height={EVENT_HEIGHT}
      onToggleTask={cards.taskActions.onToggleTask}
      {...cards.eventActions}
    />
  ) : null

function TodayStatusPill({status: {label, tone}}: {status: TimelineStatus}) {
  const themed = useThemedStyles(pillStyles)
  const isNow = tone === 'now'
  return (
    <View style={[themed.pill, isNow && themed.nowPill]}>
      <View style={[themed.dot, isNow && themed.nowDot]} />
      <Text style={[themed.label, isNow && themed.nowLabel]}>{label}</Text>
    </View>
  )
}

const styles = StyleSheet.create({row: {paddingBottom: 10}})

const pillStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    pill: {
      // Overlaps the card's edge but not its text, at any font size.
      alignSelf: 'flex-start',
      marginLeft: 12,
      marginBottom: -5,
      // Above the card, which has its own z-index.
      zIndex: 2,
      minHeight: 18,
      paddingHorizontal: 7,
      borderRadius: radii.round,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 4,
      pointerEvents: 'none',
    },
    nowPill: {backgroundColor: colors.surface},
    dot: {width: 5, height: 5, borderRadius: 2.5, backgroundColor: colors.faint},
    nowDot: {backgroundColor: colors.text},
    label: {fontSize: 10, lineHeight: 14, fontWeight: '600', color: colors.muted},
    nowLabel: {color: colors.text},
  })
