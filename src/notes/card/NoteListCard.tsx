import type {Note, Workspace} from '@/data/types'

export interface NoteListCardProps {
  note: Note
  /** Where its project is looked up, and what it can be moved to. */
  workspaces: readonly Workspace[]
  /** Only deleting is offered. */
  deleteOnly?: boolean
  /** Nothing is offered, unless `deleteOnly` is set as well. */
  readOnly?: boolean
  onOpenNote: (note: Note) => void
  onPinNote: (note: Note) => void
  /** The card doesn't ask before. */
  onDeleteNote: (note: Note) => void
  /** The card tells a failure. */
  onMoveNoteToWorkspace: (note: Note, workspace: Workspace | null) => Promise<unknown>
}

/** Notes aren't shown in the app yet. */
export const NoteListCard = (_props: NoteListCardProps) => null
