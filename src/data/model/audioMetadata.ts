import {isRecord} from '@/auth/api/errors'
import {padToTwoDigits} from '@/i18n/units'
import type {Note} from '../types'
import {normalizeNoteText} from './noteContent'
import {CALL_KINDS, hasCallKind} from './noteProtection'
import {memoizeByRecord} from './memoizeByRecord'

/**
 * The recording data of a note. Services of different versions use different field names, either on the note
 * or in a nested object.
 */
export interface NoteAudioMetadata {
  id?: string
  audioUrl?: string
  localUrl?: string
  /** Duration of the recording, in seconds. */
  duration?: number
  participantCount?: number
  transcript?: string
  transcriptText?: string
  transcriptStatus?: string
  status?: string
  source?: string
}

/** A note from the service: fields can be missing or have another type. */
type LooseNote = Partial<Note>
type Fields = Readonly<Record<string, unknown>>

const AUDIO_KINDS = new Set([
  ...CALL_KINDS,
  'audio',
  'audio_note',
  'audio-note',
  'voice',
  'voice_note',
  'voice-note',
])
const TEXT_KINDS = new Set(['custom', 'text', 'note', 'plain', 'simple', 'text_note', 'text-note'])

const textIn = (fields: Fields, keys: readonly string[]): string | undefined => {
  const values = keys.map(key => fields[key])
  return values.find((value): value is string => typeof value === 'string' && value.trim() !== '')
}

const numberOf = (value: unknown) =>
  typeof value === 'string' && value.trim() !== '' ? Number(value) : value

const numberIn = (fields: Fields, keys: readonly string[]): number | undefined =>
  keys
    .map(key => numberOf(fields[key]))
    .find((value): value is number => typeof value === 'number' && Number.isFinite(value))

/** Fields that typed notes can have, too, so they don't prove that there is a recording. */
const AMBIGUOUS_FIELDS = new Set<keyof NoteAudioMetadata>(['source', 'participantCount'])

function readMetadata(fields: Fields, idKeys: readonly string[]): NoteAudioMetadata {
  const text = (...keys: string[]) => textIn(fields, keys)?.trim()
  const singleLineText = (...keys: string[]) => normalizeNoteText(textIn(fields, keys)) || undefined
  const found: NoteAudioMetadata = {
    id: text(...idKeys),
    audioUrl: text('audioUrl', 'fileUrl', 'url', 'recordingUrl', 'callRecordingUrl'),
    localUrl: text('localUrl', 'localAudioUrl', 'previewUrl'),
    duration: numberIn(fields, [
      'duration',
      'audioDuration',
      'recordingDuration',
      'durationSeconds',
    ]),
    participantCount: numberIn(fields, [
      'participantCount',
      'participantsCount',
      'attendeeCount',
      'attendeesCount',
    ]),
    transcript: singleLineText('transcript', 'transcriptText'),
    transcriptText: singleLineText('transcriptText', 'transcript'),
    transcriptStatus: text('transcriptStatus'),
    status: text('status'),
    source: text('source', 'provider'),
  }
  const entries = Object.entries(found).filter(([, value]) => value !== undefined)
  const hasAudioData = entries.some(
    ([field]) => !AMBIGUOUS_FIELDS.has(field as keyof NoteAudioMetadata),
  )
  return hasAudioData ? Object.fromEntries(entries) : {}
}

export function getNoteAudioMetadata(note: LooseNote): NoteAudioMetadata | null {
  const fields = note as Fields
  const nested = [fields.audio, fields.recording, fields.callRecording].find(isRecord)
  const metadata = {
    ...(nested && readMetadata(nested, ['id', 'audioId', 'recordingId'])),
    // `id` is omitted, because here it is the note's ID, not the recording's.
    ...readMetadata(fields, ['audioId', 'recordingId']),
  }
  return Object.keys(metadata).length > 0 ? metadata : null
}

const kindOf = (value: unknown) => (typeof value === 'string' ? value.trim().toLowerCase() : '')

/** Returns whether notes of this kind come from a call or a recording. */
export const isAudioKind = (kind: unknown): boolean => AUDIO_KINDS.has(kindOf(kind))

/** Returns whether the note comes from a recording, a call or a meeting, and wasn't typed. */
export const isAudioNote = memoizeByRecord((note: LooseNote): boolean => {
  const fields = note as Fields
  const kinds = [fields.kind, fields.type, fields.noteType, fields.contentType]
  const kind = kinds.map(kindOf).find(Boolean) ?? ''
  if (AUDIO_KINDS.has(kind)) return true
  if (TEXT_KINDS.has(kind)) return false
  return Boolean(note.eventId) || getNoteAudioMetadata(note) !== null
})

export const isCallRecordingNote = (note: LooseNote): boolean =>
  Boolean(note.callRecordingUrl) || hasCallKind(note)

/** Returns the transcript in one line. */
export function getNoteAudioPreview(note: LooseNote): string {
  const {transcriptText, transcript} = getNoteAudioMetadata(note) ?? {}
  const noteTranscript =
    typeof note.transcript === 'string' ? normalizeNoteText(note.transcript) : ''
  return transcriptText || transcript || noteTranscript
}

/** Formats seconds as "2:05", or "1:02:05" from one hour. */
export function formatNoteAudioDuration(value: unknown): string {
  if (typeof value !== 'number' || !Number.isFinite(value) || value <= 0) return ''
  const total = Math.round(value)
  const hours = Math.floor(total / 3600)
  const minutes = Math.floor((total % 3600) / 60)
  const seconds = padToTwoDigits(total % 60)
  return hours > 0 ? `${hours}:${padToTwoDigits(minutes)}:${seconds}` : `${minutes}:${seconds}`
}
