import type {Note} from '@/data/types'

export interface NoteAgentAuthor {
  id: string
  name: string
  avatar: string | null
}

/** Returns the AI agent that wrote the note, or null. */
export function getNoteAgentAuthor({agent}: Pick<Note, 'agent'>): NoteAgentAuthor | null {
  const name = typeof agent?.name === 'string' ? agent.name.trim() : ''
  return agent?.id && name ? {id: agent.id, name, avatar: agent.avatar ?? null} : null
}
