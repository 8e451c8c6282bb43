import type {CalendarEvent, Note} from '@/data/types'

/** An archived note has no place in the notes tab, which would have to open it. */
type LinkedNote = Note & {archivedAt?: string | null}

/** Kinds of a note that a call or a recording wrote. */
const RECORDED_KINDS = new Set([
  'call',
  'audio',
  'audio_note',
  'audio-note',
  'call_audio',
  'call-audio',
  'meeting_audio',
  'meeting-audio',
  'recording',
  'voice',
  'voice_note',
  'voice-note',
])

const isRecorded = ({kind, type, noteType, audio, audioUrl, callRecordingUrl}: Note) =>
  Boolean(audio || audioUrl || callRecordingUrl) ||
  [kind, type, noteType].some(
    name => typeof name === 'string' && RECORDED_KINDS.has(name.trim().toLowerCase()),
  )

const timeOf = ({updatedAt, createdAt}: Note) => Date.parse(updatedAt || createdAt || '') || 0

/** The newest note that somebody wrote for the event; recordings of it stand beside it. */
export function getLatestNormalEventLinkedNote(
  notes: readonly Note[],
  eventId: string,
): Note | null {
  const linked = notes.filter(
    (note: LinkedNote) => note.eventId === eventId && !note.archivedAt && !isRecorded(note),
  )
  return linked.sort((a, b) => timeOf(b) - timeOf(a))[0] ?? null
}

export const newEventNote = (event: CalendarEvent): Partial<Note> => ({
  title: event.title,
  eventId: event.id,
  workspaceId: event.workspaceId ?? event.workspace?.id ?? null,
  kind: 'custom',
  type: 'text',
  noteType: 'text',
  text: '',
  content: {type: 'doc', content: []},
})
