/*
 * Opens a project picker for a card and performs the move. `useWorkspacePicker` measures the
 * pressed control and then stores its position with the note's ID; the card mounts
 * `WorkspacePicker` while that ID matches its note.
 */
import {type ComponentRef, useState} from 'react'
import type {View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import type {Note, Workspace} from '@/data/types'
import {WorkspacesPopover} from '@/editors/pickers/WorkspacesPopover'
import {CardPopover} from '@/tasks/card/CardPopover'
import {TASK_POPOVER_SIZES} from '@/tasks/constants'
import {type AnchorRect, measureAnchor} from '@/ui/measureAnchor'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {notesScreenCopy} from '../copy'
import {resolveFeedWorkspace} from '../noteDisplay'

/** The control that the picker is positioned next to. */
export type PickerOpener = ComponentRef<typeof View> | null

/**
 * Controls a card's project picker. The list reuses rows for other notes, so the state belongs to a
 * note ID.
 */
export function useWorkspacePicker({id}: Note) {
  const [opened, setOpened] = useState<{noteId: string; anchor: AnchorRect | null} | null>(null)
  // If the row goes from note "a" to note "b", a picker opened for "a" counts as closed at once,
  // without a reset.
  const isOpen = opened?.noteId === id
  return {
    isOpen,
    anchor: isOpen ? opened.anchor : null,
    // Measuring is asynchronous, so the ID is the one from the press. A late result for a previous
    // note doesn't open the picker for the current one.
    open: (control: PickerOpener) =>
      void measureAnchor(control).then(anchor => setOpened({noteId: id, anchor})),
    close: () => setOpened(null),
  }
}

interface WorkspacePickerProps {
  anchor: AnchorRect | null
  note: Note
  workspaces: readonly Workspace[]
  onMove: (note: Note, workspace: Workspace | null) => Promise<unknown>
  onClose: () => void
}

/** Moves the note to another project, or removes it from its project. */
export function WorkspacePicker({anchor, note, workspaces, onMove, onClose}: WorkspacePickerProps) {
  const moving = useSingleFlight()
  async function move(workspace: Workspace | null) {
    // A failed move skips `onClose`, so the picker stays open for another try.
    try {
      await onMove(note, workspace)
      onClose()
    } catch (error) {
      showErrorAlert(notesScreenCopy.moveFailed, error, notesScreenCopy.tryAgain)
    }
  }
  return (
    <CardPopover
      anchor={anchor}
      centered="both"
      fallbackSize={TASK_POPOVER_SIZES.workspace}
      title={notesScreenCopy.pickWorkspace}
      closeLabel={notesScreenCopy.closeWorkspacePicker}
      onClose={() => {
        // Ignores closing while a move is running.
        if (moving.isFree()) onClose()
      }}
    >
      <WorkspacesPopover
        workspaces={workspaces}
        selectedWorkspaceId={resolveFeedWorkspace(note, workspaces)?.id ?? null}
        onChooseWorkspace={workspace => void moving.run(() => move(workspace))}
      />
    </CardPopover>
  )
}
