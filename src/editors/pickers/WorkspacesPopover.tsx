import type {Workspace} from '@/data/types'

export interface WorkspacesPopoverProps {
  workspaces: readonly Workspace[]
  selectedWorkspaceId: string | null
  /** Null for "no workspace". */
  onChooseWorkspace: (workspace: Workspace | null) => void
}

export const WorkspacesPopover = (_props: WorkspacesPopoverProps) => null
