import {useDataSelector} from '@/data/context'
import type {CalendarEvent, Task} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {EventEditorSheet, TaskEditorSheet} from './sheets'
import type {EventEditorPayload, TaskEditorPayload} from './types'

interface TaskAndEventEditorsProps {
  /** What is being edited. No record means a new one, for the day `at`. */
  task: {task: Task | null; at?: Date | null} | null
  event: {event: CalendarEvent | null; at?: Date} | null
  /** The screen under the editors. */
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

/** For screens that show tasks and events side by side. */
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
        // An edited event stays on its day when somebody has the form cleared.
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
