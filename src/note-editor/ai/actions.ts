/** AI actions for an open note. */
export const NoteAIAction = {
  Organize: 'organize',
  ExtractTasks: 'extractTasks',
  Research: 'research',
  Chat: 'chat',
} as const

export type NoteAIAction = (typeof NoteAIAction)[keyof typeof NoteAIAction]
