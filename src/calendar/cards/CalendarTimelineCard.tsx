import type {CalendarItem} from '@/data/calendar/items'
import type {Task} from '@/data/types'
import {
  CalendarEventTimelineCard,
  type CalendarEventTimelineCardProps,
} from './CalendarEventTimelineCard'
import {CalendarTaskTimelineCard} from './CalendarTaskTimelineCard'

/**
 * `height` is that of the slot which the card fills, in points: how much an event shows depends on it.
 * `onPrepareEvent`, `onOpenEventNote` and `onDeleteEvent` offer themselves by a swipe, where the event
 * allows them. With `readOnly` an event is only looked at, while a task can still be ticked.
 */
export interface CalendarTimelineCardProps extends Omit<CalendarEventTimelineCardProps, 'item'> {
  item: CalendarItem
  onToggleTask: (task: Task) => void
}

/** An event, or a task with its time, in a slot whose height the caller sets. */
export function CalendarTimelineCard({item, onToggleTask, ...event}: CalendarTimelineCardProps) {
  const {height, shown = Infinity} = event
  return item.source === 'task' ? (
    <CalendarTaskTimelineCard
      item={item}
      // It is no longer than what it says, which others would cover.
      height={height === null ? null : Math.min(height, shown)}
      onToggleTask={onToggleTask}
      useWorkspaceColors={event.useWorkspaceColors}
    />
  ) : (
    <CalendarEventTimelineCard item={item} {...event} />
  )
}
