import type {CalendarItem} from '@/data/calendar/items'
import type {Task} from '@/data/types'
import {
  CalendarEventTimelineCard,
  type CalendarEventTimelineCardProps,
} from './CalendarEventTimelineCard'
import {CalendarTaskTimelineCard} from './CalendarTaskTimelineCard'

/**
 * `height` is that of the slot in points; event cards show more in a higher slot. `onPrepareEvent`,
 * `onOpenEventNote` and `onDeleteEvent` are swipe actions, available if the event allows them. With
 * `readOnly`, events can't be opened or changed, but tasks can still be completed.
 */
export interface CalendarTimelineCardProps extends Omit<CalendarEventTimelineCardProps, 'item'> {
  item: CalendarItem
  onToggleTask: (task: Task) => void | Promise<unknown>
}

/** Renders an event or a task in a slot whose height the parent sets. */
export function CalendarTimelineCard({item, onToggleTask, ...event}: CalendarTimelineCardProps) {
  const {height, shown = Infinity} = event
  return item.source === 'task' ? (
    <CalendarTaskTimelineCard
      item={item}
      // A task's card is only as high as its visible part, so that other cards don't cover its
      // texts.
      height={height === null ? null : Math.min(height, shown)}
      onToggleTask={onToggleTask}
      useWorkspaceColors={event.useWorkspaceColors}
    />
  ) : (
    <CalendarEventTimelineCard item={item} {...event} />
  )
}
