import {Pressable} from 'react-native'
import type {CalendarEvent, Task} from '@/data/types'
import {Text} from '@/ui/Text'
import {formatTimeRange} from '../dates'
import type {CalendarItem} from '../items'

export interface CalendarTimelineCardProps {
  item: CalendarItem
  /** Of the slot that it fills, in points; how much an event shows depends on it. */
  height: number | null
  onEdit: (event: CalendarEvent) => void
  /** These three offer themselves by a swipe, where the event allows them. */
  onPrepareEvent?: (event: CalendarEvent) => void
  onOpenEventNote?: (event: CalendarEvent) => void
  onDeleteEvent?: (event: CalendarEvent) => void
  onToggleTask: (task: Task) => void
  /** An event that is only looked at; a task can still be ticked. */
  readOnly?: boolean
  useWorkspaceColors?: boolean
  /** An event's colour where its project's isn't used. */
  neutralColor?: string
}

/** An event, or a task with its time, in a slot whose height the caller sets. */
export function CalendarTimelineCard({
  item,
  height,
  onEdit,
  onToggleTask,
  readOnly = false,
}: CalendarTimelineCardProps) {
  const press = () => (item.source === 'event' ? onEdit(item.raw) : onToggleTask(item.raw))
  return (
    <Pressable
      disabled={item.source === 'event' && readOnly}
      onPress={press}
      style={{minHeight: height ?? undefined}}
    >
      <Text numberOfLines={1}>{item.title}</Text>
      <Text numberOfLines={1}>{formatTimeRange(item)}</Text>
    </Pressable>
  )
}
