/*
 * Holds which sheet is open over a workspace and supplies the actions that the list and the sheets
 * call. The layer state carries both the sheet's kind and its record, so opening a sheet replaces
 * an earlier one. Changes to the workspace itself go through update, which turns a failure into an
 * alert and a false result, and phase forms add a guard against saving twice. Tasks, events and
 * notes are saved through their own hooks.
 */
import {useRef, useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useEventEdits} from '@/calendar/useEventEdits'
import type {
  CalendarEvent,
  Note,
  Task,
  Workspace,
  WorkspacePhase,
  WorkspaceType,
} from '@/data/types'
import type {EventEditorPayload, TaskEditorPayload} from '@/editors/types'
import {useNoteEdits} from '@/notes/useNoteEdits'
import {useTaskEdits} from '@/tasks/useTaskEdits'
import {workspacesCopy} from '../copy'
import {addPhase, mergePhaseEdits, type PhaseFields} from '../phases/phaseChanges'
import {completePhaseLifecycle} from '../phaseSchedule'
import {useProjectUpdate} from '../useProjectUpdate'

/** The open sheet; only one can be open at a time. */
type Layer =
  | {kind: 'edit' | 'share' | 'newPhase'}
  | {kind: 'phase' | 'editPhase'; phase: WorkspacePhase}
  | {kind: 'task' | 'help'; task: Task}
  | {kind: 'event'; event: CalendarEvent}
  | {kind: 'note'; note: Note}

export type WorkspaceDetailModel = ReturnType<typeof useWorkspaceDetail>

/** State and actions of an open workspace. */
export function useWorkspaceDetail(workspace: Workspace) {
  const [layer, setLayer] = useState<Layer | null>(null)
  // Ignores other kinds, because a sheet's close event may arrive after the next sheet has opened.
  const close = (kind: Layer['kind']) => setLayer(open => (open?.kind === kind ? null : open))
  const taskEdits = useTaskEdits()
  const eventEdits = useEventEdits()
  const noteEdits = useNoteEdits()
  const updateProject = useProjectUpdate(workspace)

  /** Saves only the changed fields. Shows an alert on failure, and resolves with whether it succeeded. */
  const update = async (
    change: Partial<Workspace>,
    failed: 'addPhaseFailed' | 'updatePhaseFailed' | 'updateTypeFailed',
  ): Promise<boolean> => {
    try {
      await updateProject(change)
      return true
    } catch (error) {
      const texts = workspacesCopy.detail
      showErrorAlert(texts[failed], error, texts.tryAgain)
      return false
    }
  }
  const phases = workspace.phases ?? []
  // Holds the layer whose save is running or done. It is a ref and not state, as a second press
  // may come before the next render. Layers are compared by identity: opening the form again
  // creates a new object, which can be saved again.
  const savedForm = useRef<Layer | null>(null)
  /** Saves a form once, even if its button is pressed again during the closing animation. */
  const saveForm = async (
    changed: WorkspacePhase[],
    failed: 'addPhaseFailed' | 'updatePhaseFailed',
  ) => {
    if (!layer || savedForm.current === layer) return
    savedForm.current = layer
    // On failure the mark is cleared and the sheet stays open, so the user can press save again.
    if (await update({phases: changed}, failed)) close(layer.kind)
    else savedForm.current = null
  }
  // The records being edited come from the layer, so the submit actions below pass null while no
  // task or event is open.
  const editedTask = layer?.kind === 'task' ? layer.task : null
  const editedEvent = layer?.kind === 'event' ? layer.event : null
  // Replaces the note only while that same note is open. Otherwise the same state object is
  // returned, and the sheet that is open now stays as it is.
  const updateOpenNote = (note: Note) =>
    setLayer(open => (open?.kind === 'note' && open.note.id === note.id ? {...open, note} : open))
  const closeNote = (noteId: string) =>
    setLayer(open => (open?.kind === 'note' && open.note.id === noteId ? null : open))
  return {
    workspace,
    phases,
    layer,
    close,
    openEdit: () => setLayer({kind: 'edit'}),
    openSharing: () => setLayer({kind: 'share'}),
    // Returns the result of update, because the type menu closes only if the change was saved.
    setType: (type: WorkspaceType) => update({type}, 'updateTypeFailed'),

    openPhase: (phase: WorkspacePhase) => setLayer({kind: 'phase', phase}),
    openNewPhase: () => setLayer({kind: 'newPhase'}),
    openPhaseEditor: (phase: WorkspacePhase) => setLayer({kind: 'editPhase', phase}),
    // The inner addPhase is the imported function that builds the new list, not this property.
    addPhase: (fields: PhaseFields) => saveForm(addPhase(phases, fields), 'addPhaseFailed'),
    changePhase: (phase: WorkspacePhase, form: Record<'fields' | 'filled', PhaseFields>) =>
      saveForm(mergePhaseEdits(phases, phase, form), 'updatePhaseFailed'),
    // Goes through update and not saveForm, so the detail sheet stays open and can show the phase
    // from the new list.
    completePhase: ({id}: WorkspacePhase) =>
      void update({phases: completePhaseLifecycle(phases, id)}, 'updatePhaseFailed'),

    submitTask: (payload: TaskEditorPayload) => taskEdits.save(editedTask, payload),
    submitTaskSeries: (payload: TaskEditorPayload) => taskEdits.saveSeries(editedTask, payload),
    taskEdits,
    taskActions: {
      ...taskEdits.cardActions,
      // Set after the spread, so these two win over handlers of the same name in cardActions.
      onHelpTask: (task: Task) => setLayer({kind: 'help', task}),
      onOpenTask: (task: Task) => setLayer({kind: 'task', task}),
    },

    submitEvent: (payload: EventEditorPayload) => eventEdits.save(editedEvent, payload),
    submitEventSeries: (payload: EventEditorPayload) => eventEdits.saveSeries(editedEvent, payload),
    deleteEvent: eventEdits.deleteEvent,
    eventActions: {
      onEdit: (event: CalendarEvent) => setLayer({kind: 'event', event}),
      onDeleteEvent: eventEdits.remove,
    },

    updateOpenNote,
    closeNote,
    noteActions: {
      onOpenNote: (note: Note) => setLayer({kind: 'note', note}),
      onPinNote: (note: Note) =>
        void noteEdits.togglePinned(note).then(pinned => {
          if (pinned) updateOpenNote(pinned)
        }),
      onMoveNoteToWorkspace: async (note: Note, target: Workspace | null) =>
        updateOpenNote(await noteEdits.move(note, target)),
      // The editor closes only if it shows the deleted note; another open note stays.
      onDeleteNote: (note: Note) => {
        noteEdits.remove(note)
        closeNote(note.id)
      },
    },
  }
}
