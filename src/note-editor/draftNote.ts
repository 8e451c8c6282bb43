import type {Note} from '@/data/types'

const PREFIX = 'draft-note-'

/** Returns an empty note that isn't in the store yet. */
export function createDraftNote(): Note {
  const now = new Date()
  const random = Math.random().toString(36).slice(2, 8)
  return {
    id: `${PREFIX}${now.getTime()}-${random}`,
    title: '',
    text: '',
    content: {type: 'doc', content: [{type: 'paragraph'}]},
    createdAt: now.toISOString(),
    updatedAt: now.toISOString(),
  }
}

export const isDraftNoteId = (id: string) => id.startsWith(PREFIX)
