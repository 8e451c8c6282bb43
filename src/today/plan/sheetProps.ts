import type {Task, TodayPlan, Workspace} from '@/data/types'

export interface TodayPlanSheetProps {
  visible: boolean
  /** The applied plan, or null. */
  todayPlan: TodayPlan | null
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
  onClose: () => void
  onApplied: (plan: TodayPlan) => void
  /** Deletes the applied plan. Never rejects: shows an alert on failure. */
  onReset: () => Promise<void>
}
