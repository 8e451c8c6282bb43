import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {formatTimeRange} from '@/data/calendar/dates'
import {type CalendarEventItem, getItemColor} from '@/data/calendar/items'
import {useDataSelector} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {formatDate, formatRelativeDay} from '@/i18n/dates'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {useColors} from '@/ui/theme/ThemeProvider'
import {calendarScreenCopy} from '../copy'
import {
  DEFAULT_EVENT_COLOR,
  type EventHandlers,
  getCardActions,
  getCardDensity,
  getCardSurface,
} from './eventCardAppearance'
import {countAttendees, EventCardContent} from './EventCardContent'
import {EventSwipeableRow} from './EventSwipeableRow'
import {useCardWidth} from './useCardWidth'

export interface CalendarEventTimelineCardProps extends EventHandlers {
  item: CalendarEventItem
  height: number | null
  /** The part of the height that other cards don't cover. If not set, the whole height. */
  shown?: number
  onEdit: (event: CalendarEvent) => void
  readOnly?: boolean
  /** Adds the day to the time, for lists with events of several days. */
  showsDay?: boolean
  useWorkspaceColors?: boolean
  neutralColor?: string
}

const formatDay = (day: Date, now: number) =>
  formatRelativeDay(day, {now: new Date(now)}) ??
  formatDate(day, {weekday: 'short', day: 'numeric', month: 'short'})

/** Returns how many title lines fit into a narrow card, besides its padding and the time. */
const getTitleLines = (height: number) => Math.max(1, Math.floor((height - 37) / 18))

export function CalendarEventTimelineCard({
  item,
  height,
  shown = Infinity,
  onEdit,
  readOnly = false,
  showsDay = false,
  useWorkspaceColors = true,
  neutralColor = DEFAULT_EVENT_COLOR,
  ...handlers
}: CalendarEventTimelineCardProps) {
  const theme = useColors()
  const now = useTaskCardNow()
  const openSyncConflict = useDataSelector(data => data.openSyncConflict)
  const {width, isNarrow, onLayout} = useCardWidth()
  const [isPressed, setIsPressed] = useState(false)

  const event = item.raw
  const room = height === null ? null : Math.min(height, shown)
  const color = useWorkspaceColors ? getItemColor(item) : neutralColor
  const isPast = item.endAt !== null && item.endAt.getTime() < now
  const hours = formatTimeRange(item).replace('-', ' - ')
  const times = showsDay ? `${formatDay(item.date, now)}, ${hours}` : hours
  const attendeeCount = countAttendees(item)
  const spoken = [
    item.title,
    times,
    item.location,
    attendeeCount > 0 && calendarScreenCopy.attendees(attendeeCount),
  ]
  const actions = getCardActions(item, readOnly ? {} : handlers, now)
  const swipeActions = [
    {name: calendarScreenCopy.prepareEvent, run: actions.onPrepare},
    {name: calendarScreenCopy.note, run: actions.onNote},
    {name: calendarScreenCopy.deleteEvent, run: actions.onDelete},
  ].filter(({run}) => run)

  const card = (
    <View
      onLayout={onLayout}
      style={[
        styles.card,
        {minHeight: height ?? undefined},
        getCardSurface(color, isPast, theme),
        isPressed && styles.pressed,
      ]}
    >
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={spoken.filter(Boolean).join(', ')}
        accessibilityActions={swipeActions.map(({name}) => ({name, label: name}))}
        onAccessibilityAction={({nativeEvent}) =>
          swipeActions.find(({name}) => name === nativeEvent.actionName)?.run?.()
        }
        disabled={readOnly}
        onPress={() => onEdit(event)}
        onPressIn={() => setIsPressed(true)}
        onPressOut={() => setIsPressed(false)}
        style={styles.button}
      />
      <View style={[styles.content, room !== height && {maxHeight: room}]}>
        <EventCardContent
          item={item}
          density={getCardDensity(room)}
          color={color || DEFAULT_EVENT_COLOR}
          times={times}
          width={width}
          titleLines={isNarrow && room !== null ? getTitleLines(room) : 1}
          isNarrow={isNarrow}
          isPast={isPast}
          onOpenConflict={() => openSyncConflict('event', event.id)}
        />
      </View>
    </View>
  )
  if (swipeActions.length === 0) return card
  return (
    <EventSwipeableRow title={item.title} {...actions}>
      {card}
    </EventSwipeableRow>
  )
}

const styles = StyleSheet.create({
  card: {borderRadius: 14, borderWidth: 0.5, overflow: 'hidden'},
  pressed: {opacity: 0.78},
  content: {flexGrow: 1, pointerEvents: 'box-none'},
  // Behind the content, so that a badge in it can be pressed.
  button: {...StyleSheet.absoluteFill, borderRadius: 14},
})
