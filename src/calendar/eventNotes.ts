import {isAudioKind} from '@/data/model/audioMetadata'
import {sortByUpdatedAt} from '@/data/model/lists'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import type {CalendarEvent, Note} from '@/data/types'

/** The notes tab can't open archived notes, so they are excluded. */
type LinkedNote = Note & {archivedAt?: string | null}

const isRecorded = ({kind, type, noteType, audio, audioUrl, callRecordingUrl}: Note) =>
  Boolean(audio || audioUrl || callRecordingUrl) || [kind, type, noteType].some(isAudioKind)

/** Returns the event's most recently updated written note. Recordings are ignored. */
export function getLatestNormalEventLinkedNote(
  notes: readonly Note[],
  eventId: string,
): Note | null {
  const linked = notes.filter(
    (note: LinkedNote) => note.eventId === eventId && !note.archivedAt && !isRecorded(note),
  )
  return sortByUpdatedAt(linked)[0] ?? null
}

export const createEventNote = (event: CalendarEvent): Partial<Note> => ({
  title: event.title,
  eventId: event.id,
  workspaceId: workspaceIdOf(event),
  kind: 'custom',
  type: 'text',
  noteType: 'text',
  text: '',
  content: {type: 'doc', content: []},
})
