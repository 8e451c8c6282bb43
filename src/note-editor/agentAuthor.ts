import type {Note} from '@/data/types'

export interface NoteAgentAuthor {
  id: string
  name: string
  avatar: string | null
}

/** The agent that wrote the note, when one did. */
export function getNoteAgentAuthor({agent}: Pick<Note, 'agent'>): NoteAgentAuthor | null {
  const name = typeof agent?.name === 'string' ? agent.name.trim() : ''
  return agent?.id && name ? {id: agent.id, name, avatar: agent.avatar ?? null} : null
}
