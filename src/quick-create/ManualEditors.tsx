/*
 * Keeps the task form and the event form mounted side by side and shows the one that mode names;
 * for 'note' or null neither is visible. Both forms start without an existing record and send
 * their payload through the same save step.
 */
import {useEventEdits} from '@/calendar/useEventEdits'
import {useDataSelector} from '@/data/context'
import {EventEditorSheet} from '@/editors/event/EventEditorSheet'
import {toTaskChange} from '@/editors/task/taskChange'
import {TaskEditorSheet} from '@/editors/task/TaskEditorSheet'
import {useToday} from '@/i18n/useToday'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import type {DraftKind} from '@/voice/capture/drafts'

interface ManualEditorsProps {
  /** The open editor, or null. */
  mode: DraftKind | null
  onClose: () => void
}

/** Editors for a new task and a new event. */
export function ManualEditors({mode, onClose}: ManualEditorsProps) {
  const workspaces = useDataSelector(data => data.workspaces)
  const createTask = useSaveWithTutorialAction(
    'task',
    useDataSelector(data => data.createTask),
  )
  const eventEdits = useEventEdits()
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  const today = useToday()
  // Refreshes only after the creation has resolved, so that the refresh can include the new item.
  // A rejection skips the refresh and goes back to the form in the promise that onSubmit returns.
  const save = async (creation: Promise<unknown>) => {
    await creation
    refreshAfterEdit()
  }
  return (
    <>
      <TaskEditorSheet
        inline
        visible={mode === 'task'}
        task={null}
        workspaces={workspaces}
        onClose={onClose}
        onSubmit={payload => save(createTask(toTaskChange(payload)))}
      />
      <EventEditorSheet
        inline
        visible={mode === 'event'}
        selectedDate={today}
        workspaces={workspaces}
        onClose={onClose}
        onSubmit={payload => save(eventEdits.save(null, payload))}
      />
    </>
  )
}
