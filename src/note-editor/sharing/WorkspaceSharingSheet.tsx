import type {Workspace} from '@/data/types'
import type {ShareAccess} from './shareAccess'

export interface WorkspaceSharingSheetProps {
  visible: boolean
  workspace: Workspace
  /** The sheet has gone. */
  onClose: () => void
  /** Called with all that is read, also after a change. */
  onAccessLoaded?: (access: ShareAccess) => void
  /** Who has access was changed here. */
  onAccessChanged?: (access: ShareAccess) => void
  onAccessFailed?: (error: unknown) => void
}

/** Projects can't be shared in the app yet. */
export const WorkspaceSharingSheet = (_props: WorkspaceSharingSheetProps) => null
