import type {AiAgent} from '@/data/types'

export interface AgentsSheetProps {
  visible: boolean
  /** Pointed at for a moment. */
  highlightedId: string | null
  onClose: () => void
  onCreate: () => void
  onOpenAgent: (agent: AiAgent) => void
}

export const AgentsSheet = (_props: AgentsSheetProps) => null
