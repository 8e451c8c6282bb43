import {useDataSelector} from '@/data/context'
import type {CalendarEvent, Task} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {EventEditorSheet, TaskEditorSheet} from './sheets'
import type {EventEditorPayload, TaskEditorPayload} from './types'

interface TaskAndEventEditorsProps {
  /**
   * The record that is being edited; null while the editor is closed. Without a record inside, a new one is created for
   * the day `at`.
   */
  task: {task: Task | null; at?: Date | null} | null
  event: {event: CalendarEvent | null; at?: Date} | null
  /** Actions of the screen that contains the editors. */
  model: {
    close: (kind: 'task' | 'event') => void
    submitTask: (payload: TaskEditorPayload) => Promise<unknown>
    submitTaskSeries: (payload: TaskEditorPayload) => Promise<unknown>
    submitEvent: (payload: EventEditorPayload) => Promise<unknown>
    submitEventSeries: (payload: EventEditorPayload) => Promise<unknown>
    deleteEvent: (id: string) => unknown
    taskEdits: {deleteTask: (id: string) => unknown; toggleTaskDone: (task: Task) => unknown}
  }
}

/** The task and event editors, for screens that show both kinds of records. */
export function TaskAndEventEditors({task, event, model}: TaskAndEventEditorsProps) {
  const {close, taskEdits} = model
  const workspaces = useDataSelector(data => data.workspaces)
  const today = useToday()
  const edited = event?.event
  return (
    <>
      <TaskEditorSheet
        visible={task !== null}
        task={task?.task ?? null}
        defaultScheduledAt={task?.at}
        workspaces={workspaces}
        onClose={() => close('task')}
        onSubmit={model.submitTask}
        onSubmitSeries={model.submitTaskSeries}
        onDelete={({id}) => taskEdits.deleteTask(id)}
        onComplete={taskEdits.toggleTaskDone}
      />
      <EventEditorSheet
        visible={event !== null}
        event={edited}
        // A saved event keeps its day when the user clears the form by dictation.
        selectedDate={event?.at ?? safeDate(edited?.date) ?? safeDate(edited?.start) ?? today}
        workspaces={workspaces}
        onClose={() => close('event')}
        onSubmit={model.submitEvent}
        onSubmitSeries={model.submitEventSeries}
        onDelete={({id}) => model.deleteEvent(id)}
      />
    </>
  )
}
