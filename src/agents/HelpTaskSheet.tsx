import type {Task} from '@/data/types'

export interface HelpTaskSheetProps {
  visible: boolean
  task: Task | null
  /** The help run to go on with; a new one starts without it. */
  resumeRunId?: string | null
  onClose: () => void
}

export const HelpTaskSheet = (_props: HelpTaskSheetProps) => null
