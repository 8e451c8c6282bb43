import type {Dispatch} from 'react'
import {isDeepEqual} from '@/data/model/lists'
import type {Workspace} from '@/data/types'
import {EventEditorSheet} from '@/editors/event/EventEditorSheet'
import {buildEventPayload} from '@/editors/event/eventPayload'
import {fillEventForm} from '@/editors/event/eventForm'
import {fillTaskForm} from '@/editors/task/taskForm'
import {TaskEditorSheet} from '@/editors/task/TaskEditorSheet'
import {buildTaskPayload} from '@/editors/task/taskPayload'
import {safeDate} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import type {
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
} from '@/voice/capture/types'
import {quickCreateCopy} from './copy'
import type {DraftsAction} from './detectedDrafts'
import {toEventDraft, toEventFields, toSmartCaptureTaskListCardTask, toTaskDraft} from './records'

/** A copy of the draft from when its editor was opened. */
export type EditedDraft = {key: string} & (
  | {kind: 'task'; draft: SmartCaptureTaskDraft}
  | {kind: 'event'; draft: SmartCaptureEventDraft}
  | {kind: 'note'; draft: SmartCaptureNoteDraft}
)

interface DraftEditorsProps {
  edited: EditedDraft | null
  workspaces: readonly Workspace[]
  change: Dispatch<DraftsAction>
  onClose: () => void
}

/**
 * Returns only the manually edited fields. Voice input may have changed the others while the editor
 * was open.
 */
const pickEditedFields = <Draft extends object>(edited: Draft, untouched: Draft): Partial<Draft> =>
  Object.fromEntries(
    Object.entries(edited).filter(
      ([name, value]) => !isDeepEqual(value, untouched[name as keyof Draft]),
    ),
  ) as Partial<Draft>

/** Task and event editors that update a draft instead of saving a record. */
export function DraftEditors({edited, workspaces, change, onClose}: DraftEditorsProps) {
  const today = useToday()
  const task = edited?.kind === 'task' ? edited : null
  // An empty ID means a new task.
  const shownTask = task && {...toSmartCaptureTaskListCardTask(task.draft, 0), id: ''}
  const event = edited?.kind === 'event' ? edited : null
  const shownEvent = event && {...toEventFields(event.draft), id: '' as const}
  const eventDay = safeDate(event?.draft.date) ?? today
  return (
    <>
      <TaskEditorSheet
        inline
        visible={task !== null}
        task={shownTask}
        workspaces={workspaces}
        saveLabel={quickCreateCopy.done}
        onClose={onClose}
        onSubmit={async payload => {
          if (!task || !shownTask) return
          const {assignee = null, assigneeAgent = null} = shownTask
          const people = {workspace: null, assignee, assigneeAgent}
          const now = new Date()
          const filled = fillTaskForm({task: shownTask}, now)
          const untouched = buildTaskPayload(filled, {task: shownTask, ...people}, now)
          const values = pickEditedFields(toTaskDraft(payload), toTaskDraft(untouched))
          change({type: 'editTask', key: task.key, values: {...values, status: payload.status}})
        }}
      />
      <EventEditorSheet
        inline
        visible={event !== null}
        draft={shownEvent}
        selectedDate={eventDay}
        workspaces={workspaces}
        saveLabel={quickCreateCopy.done}
        onClose={onClose}
        onSubmit={async payload => {
          if (!event) return
          const now = new Date()
          const filled = fillEventForm({draft: shownEvent, selectedDate: eventDay}, now)
          const untouched = buildEventPayload(filled, {workspace: null}, now)
          const values = pickEditedFields(toEventDraft(payload), toEventDraft(untouched))
          change({type: 'editEvent', key: event.key, values})
        }}
      />
    </>
  )
}
