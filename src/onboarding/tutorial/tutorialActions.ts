/**
 * Maps each user action to the keys of the tutorial steps that it completes. The service has several keys for some
 * steps.
 */
export const TUTORIAL_STEPS_BY_ACTION = {
  capture: ['smartCapture'],
  aiProject: ['project'],
  task: ['manual_task', 'create_task'],
  event: ['calendar_event', 'create_event'],
  note: ['note', 'create_note'],
  dayPlan: ['ai_day_plan'],
  projectReview: ['ai_pm', 'project_manager'],
  meeting: ['call_recording', 'record_meeting'],
  quickAction: ['quick_actions'],
} as const

export type TutorialAction = keyof typeof TUTORIAL_STEPS_BY_ACTION
