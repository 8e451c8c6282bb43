import type {Task, TodayPlan, Workspace} from '@/data/types'

export interface TodayPlanSheetProps {
  visible: boolean
  /** The plan that is applied to the day. */
  todayPlan: TodayPlan | null
  tasks: readonly Task[]
  workspaces: readonly Workspace[]
  onClose: () => void
  onApplied: (plan: TodayPlan) => void
  /** Deletes the applied plan. Never fails, but says so. */
  onReset: () => Promise<void>
}
