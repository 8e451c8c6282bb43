import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'

export interface QuickCreateSheetProps {
  flow?: QuickCreateFlow
  visible: boolean
  onClose: () => void
  onReopen: () => void
  /** Called with the number of items created, when there are any. */
  onSaved: (count: number) => void
}

export const QuickCreateSheet = (_properties: QuickCreateSheetProps) => null
