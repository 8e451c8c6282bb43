/** The tutorial steps that each user action completes, under all names that the service uses. */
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
