import type {Note, Workspace} from '@/data/types'
import {systemCopy} from '@/i18n/systemCopy'
import {dataCopy} from '../copy'
import {omitUndefined} from './changes'
import {textToContent} from './noteContent'

const TITLE_LENGTH = 64

/** Returns the note's title. A missing title is taken from the first line, an empty one stays empty. */
function titleOf(note: Partial<Note>): string {
  if (Object.hasOwn(note, 'title')) return note.title?.trim() ?? ''
  const firstLine = (note.text ?? '').split('\n')[0]!.trim().slice(0, TITLE_LENGTH)
  return firstLine || dataCopy.defaults.newNote
}

/** Builds the complete note for the store, the outbox and requests. */
export const buildNoteCreatePayload = (note: Partial<Note>) =>
  omitUndefined({
    title: titleOf(note),
    summary: note.summary?.trim() || undefined,
    text: note.text ?? '',
    workspaceId: note.workspaceId ?? null,
    eventId: note.eventId ?? null,
    categoryId: note.categoryId ?? null,
    pinned: note.pinned,
    kind: note.kind,
    type: note.type,
    noteType: note.noteType,
    audio: note.audio,
    audioUrl: note.audioUrl,
    audioDuration: note.audioDuration,
    recordingDuration: note.recordingDuration,
    callRecordingUrl: note.callRecordingUrl,
    transcript: note.transcript,
    content: note.content ?? textToContent(note.text),
  })

type NoteBody = ReturnType<typeof buildNoteCreatePayload>

export const NOTE_REFERENCES = ['workspaceId', 'eventId', 'categoryId'] as const
type NoteReference = (typeof NOTE_REFERENCES)[number]

/** Prepares the body for the request. Empty references are omitted, except those that the user cleared. */
export function sanitizeNoteCreatePayload(
  body: NoteBody,
  cleared: readonly NoteReference[] = [],
): Omit<NoteBody, NoteReference> & Partial<Pick<NoteBody, NoteReference>> {
  const {workspaceId, eventId, categoryId, ...sent} = body
  const references = {workspaceId, eventId, categoryId}
  const stated = NOTE_REFERENCES.filter(
    name => references[name] != null || cleared.includes(name),
  ).map(name => [name, references[name] ?? null])
  return {...sent, ...Object.fromEntries(stated)}
}

/** Builds an update with only the workspace fields that the service accepts. */
export function buildWorkspaceUpdatePayload(change: Partial<Workspace>): Partial<Workspace> {
  return omitUndefined({
    name:
      change.name === undefined
        ? undefined
        : change.name?.trim() || systemCopy.workspaceApi.newWorkspace,
    type: change.type,
    icon: change.icon,
    color: change.color,
    bgColor: change.bgColor,
    borderColor: change.borderColor,
    goal: change.goal === undefined ? undefined : (change.goal?.trim() ?? ''),
    visibility: change.visibility,
    phases: change.phases,
    productivityStrategy: change.productivityStrategy,
    autoMode: change.autoMode,
  })
}
