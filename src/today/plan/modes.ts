import {todayAiCopy} from '../aiCopy'

/** In display order. The service has fewer strategies than the app has modes. */
export const PLAN_MODES = [
  {id: 'balanced', strategy: 'realistic', text: 'balanced'},
  {id: 'focus', strategy: 'deep_focus', text: 'focus'},
  {id: 'catch_up', strategy: 'ambitious', text: 'catchUp'},
  {id: 'light_day', strategy: 'realistic', text: 'lightDay'},
] as const

export type PlanMode = (typeof PLAN_MODES)[number]['id']

export const findPlanMode = (id: PlanMode) =>
  PLAN_MODES.find(mode => mode.id === id) ?? PLAN_MODES[0]

export const getPlanModeTexts = (id: PlanMode) => todayAiCopy.modes[findPlanMode(id).text]

/** Returns the first mode with this strategy. */
export const getModeOfStrategy = (strategy: string | undefined): PlanMode =>
  PLAN_MODES.find(mode => mode.strategy === strategy)?.id ?? 'balanced'
