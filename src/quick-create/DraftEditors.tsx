import type {Dispatch} from 'react'
import type {Workspace} from '@/data/types'
import {EventEditorSheet} from '@/editors/event/EventEditorSheet'
import {TaskEditorSheet} from '@/editors/task/TaskEditorSheet'
import {safeDate} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import type {
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
} from '@/voice/capture/types'
import {quickCreateCopy} from './copy'
import type {DraftsAction} from './drafts'
import {toEventDraft, toEventFields, toSmartCaptureTaskListCardTask, toTaskDraft} from './records'

/** A draft as it was when its editor was opened, whatever is said meanwhile. */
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

/** The forms of tasks and events over the sheet; here they change a draft and save nothing. */
export function DraftEditors({edited, workspaces, change, onClose}: DraftEditorsProps) {
  const today = useToday()
  const task = edited?.kind === 'task' ? edited : null
  const event = edited?.kind === 'event' ? edited : null
  return (
    <>
      <TaskEditorSheet
        inline
        visible={task !== null}
        // Without an id it is a new task.
        task={task && {...toSmartCaptureTaskListCardTask(task.draft, 0), id: ''}}
        workspaces={workspaces}
        saveLabel={quickCreateCopy.done}
        onClose={onClose}
        onSubmit={async payload => {
          if (task) change({type: 'editTask', key: task.key, values: toTaskDraft(payload)})
        }}
      />
      <EventEditorSheet
        inline
        visible={event !== null}
        draft={event && {...toEventFields(event.draft), id: ''}}
        selectedDate={safeDate(event?.draft.date) ?? today}
        workspaces={workspaces}
        saveLabel={quickCreateCopy.done}
        onClose={onClose}
        onSubmit={async payload => {
          if (event) change({type: 'editEvent', key: event.key, values: toEventDraft(payload)})
        }}
      />
    </>
  )
}
