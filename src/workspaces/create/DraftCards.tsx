/*
 * Shows draft tasks and events with the app's regular card components. Drafts are partial objects,
 * so each one is first converted to a full card model, together with a preview workspace that
 * stands for the one not yet created. Deletion is reported to the parent, which owns the lists.
 */
import Trash2 from 'lucide-react-native/icons/trash-2'
import {Pressable, StyleSheet, View} from 'react-native'
import {CalendarTimelineCard} from '@/calendar/cards/CalendarTimelineCard'
import {buildCalendarItems} from '@/data/calendar/items'
import type {CalendarEvent, Task, Workspace} from '@/data/types'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {useColors} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {getWorkspaceDraftCardWorkspace, toEventCard, toTaskCard} from './draft'

/**
 * Cards for the tasks and events of a workspace draft. They can only be deleted, so all other card actions
 * do nothing.
 */

const noop = () => {}

interface DraftTaskCardsProps {
  tasks: readonly Partial<Task>[]
  workspace: Partial<Workspace>
  /** True when the AI suggested the tasks. */
  areSuggested?: boolean
  /** Called with the task's index. */
  onDelete: (index: number) => void
}

/**
 * Tasks are identified to the parent by their position, so onDelete must be applied to the same
 * array that was rendered.
 */
export function DraftTaskCards({tasks, workspace, areSuggested, onDelete}: DraftTaskCardsProps) {
  // The same preview goes into the card model and the workspaces list, so the card can find the
  // workspace its task belongs to.
  const preview = getWorkspaceDraftCardWorkspace(workspace)
  // Tasks without an id get a key from title and index. After deleting the first of "A" and "B",
  // the key of the second changes from B-1 to B-0 and its card is mounted anew; tasks with an id
  // keep their card.
  return (
    <TaskCardOverlayProvider>
      {tasks.map((task, index) => (
        <TaskListCard
          key={task?.id ?? `${task?.title}-${index}`}
          task={toTaskCard(task, index, preview)}
          workspaces={[preview]}
          deleteOnly
          variant={areSuggested ? 'aiSuggestion' : 'default'}
          onToggleTask={noop}
          onDeleteTask={() => onDelete(index)}
          onUpdateTaskDate={noop}
          onUpdateTaskWorkspace={noop}
          onUpdateTaskPriority={noop}
        />
      ))}
    </TaskCardOverlayProvider>
  )
}

interface WorkspaceDraftEventCardProps {
  event: Partial<CalendarEvent>
  /**
   * Position in the draft's event list, needed to build the card model.
   */
  index: number
  workspace: Partial<Workspace>
  onDelete: () => void
}

/**
 * Fixed height, passed to the timeline card instead of one derived from the event's duration.
 */
const EVENT_HEIGHT = 58

export function WorkspaceDraftEventCard({
  event,
  index,
  workspace,
  onDelete,
}: WorkspaceDraftEventCardProps) {
  const {rose} = useColors()
  const preview = getWorkspaceDraftCardWorkspace(workspace)
  // The calendar builder works on lists, so a single event is wrapped in one and the first
  // resulting item is taken out again.
  const [item] = buildCalendarItems({
    events: [toEventCard(event, index, preview)],
    tasks: [],
    workspaces: [preview],
  })
  // An empty result leaves item undefined, and then nothing is rendered for this event.
  if (!item) return null
  // The timeline card is read-only here, so the delete button sits beside it as a separate
  // control.
  return (
    <View style={styles.event}>
      <View style={styles.card}>
        <CalendarTimelineCard
          item={item}
          height={EVENT_HEIGHT}
          readOnly
          showsDay
          onEdit={noop}
          onToggleTask={noop}
        />
      </View>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={workspacesCopy.proposal.deleteEvent}
        hitSlop={8}
        onPress={onDelete}
        style={({pressed}) => [styles.delete, pressed && styles.pressed]}
      >
        <Trash2 size={18} color={rose} />
      </Pressable>
    </View>
  )
}

/**
 * minWidth 0 allows the card to become narrower than its content, leaving room for the delete
 * button.
 */
const styles = StyleSheet.create({
  event: {flexDirection: 'row', alignItems: 'center', gap: 6},
  card: {flex: 1, minWidth: 0},
  delete: {width: 38, height: 38, alignItems: 'center', justifyContent: 'center'},
  pressed: {opacity: 0.7},
})
