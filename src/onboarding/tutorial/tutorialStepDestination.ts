import type {QuickCreateFlow} from '../CreateFlowsProvider'

/** Where a step is done. */
type TutorialStepDestination =
  | {open: 'project' | 'dayPlan'}
  | {open: 'quickCreate'; flow: QuickCreateFlow}
  | {open: 'route'; path: '/tasks' | '/ai'}

const quickCreate = (flow: QuickCreateFlow): TutorialStepDestination => ({
  open: 'quickCreate',
  flow,
})

/** The first that fits counts: the service may add steps, whose names then say what they are about. */
const STARTS: readonly [RegExp, TutorialStepDestination][] = [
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
  STARTS.find(([name]) => name.test(stepKey.toLowerCase()))?.[1]
