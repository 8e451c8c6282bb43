import {getNoteAudioMetadata, isAudioNote} from '@/data/model/audioMetadata'
import {extractTextFromNoteContent, normalizeNoteText} from '@/data/model/noteContent'
import {findRecordWorkspace} from '@/data/model/recordWorkspace'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import type {Note, Workspace} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {notesScreenCopy} from './copy'

/** Titles, dates and projects of notes as shown in lists. */

const getStoredDate = memoizeByRecord((note: Note): Date | null => {
  const {createdAt, updatedAt, sync} = note
  // A recording is dated by its creation, any other note by its last change.
  const first = isAudioNote(note) ? [createdAt, updatedAt] : [updatedAt, createdAt]
  return safeDate(first[0]) ?? safeDate(first[1]) ?? safeDate(sync?.updatedAt)
})

/** Returns the date that a note is sorted and grouped by. */
export const getFeedNoteDate = (note: Note): Date => getStoredDate(note) ?? new Date()

const PLACEHOLDER_TITLES = new Set([
  'no details',
  'nodetails',
  'untitled',
  'untitled note',
  'без названия',
])
const MAX_DERIVED_TITLE_LENGTH = 90

const isMeaningfulText = (line: string) =>
  line !== '' && !PLACEHOLDER_TITLES.has(line.toLowerCase())

const firstLine = (text: string | null | undefined) =>
  (text ?? '').split(/\r?\n/).map(normalizeNoteText).find(isMeaningfulText)

const getOwnTitle = memoizeByRecord((note: Note): string | null => {
  const title = normalizeNoteText(note.title)
  if (isMeaningfulText(title)) return title
  const {transcriptText = '', transcript = ''} = getNoteAudioMetadata(note) ?? {}
  const derivedTitle =
    firstLine(note.text) ??
    firstLine(note.summary) ??
    [transcriptText, transcript].find(isMeaningfulText) ??
    [extractTextFromNoteContent(note.content)].find(isMeaningfulText)
  return derivedTitle?.slice(0, MAX_DERIVED_TITLE_LENGTH) ?? null
})

/** Returns the title, or else the first line of text, or else a default title. */
export const getDisplayNoteTitle = (note: Note): string =>
  getOwnTitle(note) ??
  (isAudioNote(note) ? notesScreenCopy.meetingRecording : notesScreenCopy.untitled)

const NO_WORKSPACE_NAMES = new Set(['без пространства', 'no workspace'])

/** Old accounts contain a placeholder project with this name. */
export const isNoWorkspaceName = (name: string | null | undefined): boolean =>
  NO_WORKSPACE_NAMES.has(normalizeNoteText(name).toLowerCase())

export function resolveFeedWorkspace(
  note: Note,
  workspaces: readonly Workspace[],
): Workspace | null {
  const workspace = findRecordWorkspace(note, workspaces)
  return workspace && !isNoWorkspaceName(workspace.name) ? workspace : null
}
