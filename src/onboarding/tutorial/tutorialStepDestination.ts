import type {QuickCreateFlow} from '../CreateFlowsProvider'

/** The screen or sheet in which a step is done. */
type TutorialStepDestination =
  | {open: 'project' | 'dayPlan'}
  | {open: 'quickCreate'; flow: QuickCreateFlow}
  | {open: 'route'; path: '/tasks' | '/ai'}

const quickCreate = (flow: QuickCreateFlow): TutorialStepDestination => ({
  open: 'quickCreate',
  flow,
})

/** The first matching pattern is used. Patterns, because the service may add steps with similar names. */
const DESTINATIONS: readonly [RegExp, TutorialStepDestination][] = [
  [/^(ai_)?project$/, {open: 'project'}],
  [/smart_?capture|call|meeting/, quickCreate('capture')],
  [/event|calendar/, quickCreate('event')],
  [/note/, quickCreate('note')],
  [/plan/, {open: 'dayPlan'}],
  [/task/, quickCreate('task')],
  [/quick_action/, {open: 'route', path: '/tasks'}],
  [/ai_pm|project_manager/, {open: 'route', path: '/ai'}],
]

export const getTutorialStepDestination = (stepKey: string): TutorialStepDestination | undefined =>
  DESTINATIONS.find(([name]) => name.test(stepKey.toLowerCase()))?.[1]
