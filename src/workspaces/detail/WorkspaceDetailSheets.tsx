/*
 * Renders whichever sheet the model's layer asks for on top of an open workspace. The layer alone
 * decides what is open: a sheet is shown for its own kind, and its close handler names that same
 * kind. Some sheets are rendered all the time and get a visible flag, while the phase and note
 * sheets are mounted only while their layer is set. Phase changes are saved through the model, and
 * the note editor gets its store actions directly.
 */
import {useDataSelector} from '@/data/context'
import {findRecordWorkspace} from '@/data/model/recordWorkspace'
import {TaskAndEventEditors} from '@/editors/TaskAndEventEditors'
import {lazyComponent} from '@/ui/lazyComponent'
import {findPhaseIndex} from '../phases/phaseChanges'
import {PhaseDetailSheet} from '../phases/PhaseDetailSheet'
import {findActivePhase, getDerivedPhasePlannedStart} from '../phaseSchedule'
import type {WorkspaceDetailModel} from './useWorkspaceDetail'

/**
 * This sheet and the ones below come from dynamic imports, so their modules aren't pulled in by a
 * static import here.
 */
const HelpTaskSheet = lazyComponent(
  () => import('@/agents/taskHelp/HelpTaskSheet'),
  'HelpTaskSheet',
)
const NoteEditorSheet = lazyComponent(
  () => import('@/note-editor/NoteEditorSheet'),
  'NoteEditorSheet',
)
const PhaseEditorSheet = lazyComponent(
  () => import('../phases/PhaseEditorSheet'),
  'PhaseEditorSheet',
)
const WorkspaceEditSheet = lazyComponent(
  () => import('../edit/WorkspaceEditSheet'),
  'WorkspaceEditSheet',
)
const WorkspaceSharingSheet = lazyComponent(
  () => import('@/note-editor/sharing/WorkspaceSharingSheet'),
  'WorkspaceSharingSheet',
)

/** All sheets that can open over a workspace. */
export function WorkspaceDetailSheets({model}: {model: WorkspaceDetailModel}) {
  const {workspace, layer, close} = model
  const refreshAll = useDataSelector(data => data.refreshAll)
  return (
    <>
      <WorkspaceEditSheet
        visible={layer?.kind === 'edit'}
        workspace={workspace}
        onClose={() => close('edit')}
      />
      <WorkspaceSharingSheet
        visible={layer?.kind === 'share'}
        workspace={workspace}
        onClose={() => close('share')}
        onAccessChanged={() => void refreshAll()}
      />
      <PhaseSheets model={model} />
      <TaskAndEventEditors
        task={layer?.kind === 'task' ? layer : null}
        event={layer?.kind === 'event' ? layer : null}
        model={model}
      />
      <HelpTaskSheet
        visible={layer?.kind === 'help'}
        task={layer?.kind === 'help' ? layer.task : null}
        onClose={() => close('help')}
      />
      <OpenNote model={model} />
    </>
  )
}

/**
 * Shows at most one phase sheet, as the layer has a single kind. Going from the details to the
 * editor replaces the layer, which unmounts the first sheet.
 */
function PhaseSheets({model}: {model: WorkspaceDetailModel}) {
  const {workspace, phases, layer, close} = model
  if (layer?.kind === 'phase') {
    // Use the current version, as the phase may have changed since it was opened.
    const index = findPhaseIndex(phases, layer.phase)
    // If the list has no entry at index, the version from the layer is shown. Taking the object
    // from phases also matters for the comparison below: findActivePhase is matched by identity,
    // and only the active phase gets a completion action.
    const phase = phases[index] ?? layer.phase
    return (
      <PhaseDetailSheet
        visible
        phase={phase}
        plannedStart={getDerivedPhasePlannedStart(phases, index, workspace.createdAt)}
        onClose={() => close('phase')}
        onToggleCompletion={
          phase === findActivePhase(phases) ? () => model.completePhase(phase) : undefined
        }
        onEdit={() => model.openPhaseEditor(phase)}
      />
    )
  }
  if (layer?.kind === 'newPhase') {
    // The index is the position after the last phase: with three phases (0 to 2) it is 3.
    return (
      <PhaseEditorSheet
        workspaceId={workspace.id}
        phase={null}
        index={phases.length}
        onSave={fields => void model.addPhase(fields)}
        onClose={() => close('newPhase')}
      />
    )
  }
  if (layer?.kind === 'editPhase') {
    const {phase} = layer
    // The phase is the version from when the editor opened, while index comes from the current
    // list. Saving passes the typed fields together with those the form was filled with, so that
    // the merge can tell what the user edited.
    return (
      <PhaseEditorSheet
        workspaceId={workspace.id}
        phase={phase}
        index={findPhaseIndex(phases, phase)}
        onSave={(fields, filled) => void model.changePhase(phase, {fields, filled})}
        onClose={() => close('editPhase')}
      />
    )
  }
  return null
}

function OpenNote({model}: {model: WorkspaceDetailModel}) {
  const workspaces = useDataSelector(data => data.workspaces)
  const updateNote = useDataSelector(data => data.updateNote)
  const deleteNote = useDataSelector(data => data.deleteNote)
  const {layer} = model
  if (layer?.kind !== 'note') return null
  const {note} = layer
  // The key remounts the editor for a different note, while an update of the same note keeps the
  // instance and its state.
  return (
    <NoteEditorSheet
      key={note.id}
      visible
      note={note}
      workspace={findRecordWorkspace(note, workspaces)}
      updateNote={updateNote}
      deleteNote={deleteNote}
      onClose={() => model.close('note')}
      onNoteUpdated={model.updateOpenNote}
      onDeleted={model.closeNote}
    />
  )
}
