import {getNoteAudioMetadata, isAudioNote} from '@/data/model/audioMetadata'
import {extractTextFromNoteContent, normalizeNoteText} from '@/data/model/noteContent'
import {findRecordWorkspace} from '@/data/model/recordWorkspace'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import type {Note, Workspace} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {notesScreenCopy} from './copy'

/** What a list shows of a note, and by what it sorts. */

const getStatedDate = memoizeByRecord((note: Note): Date | null => {
  const {createdAt, updatedAt, sync} = note
  // A meeting stays on its day; what somebody writes moves up with each change.
  const first = isAudioNote(note) ? [createdAt, updatedAt] : [updatedAt, createdAt]
  return safeDate(first[0]) ?? safeDate(first[1]) ?? safeDate(sync?.updatedAt)
})

/** The moment that gives a note its place among the others. */
export const getFeedNoteDate = (note: Note): Date => getStatedDate(note) ?? new Date()

const PLACEHOLDER_TITLES = new Set([
  'no details',
  'nodetails',
  'untitled',
  'untitled note',
  'без названия',
])
const MAX_DERIVED_TITLE_LENGTH = 90

const saysSomething = (line: string) => line !== '' && !PLACEHOLDER_TITLES.has(line.toLowerCase())

const firstLine = (text: string | null | undefined) =>
  (text ?? '').split(/\r?\n/).map(normalizeNoteText).find(saysSomething)

const getOwnTitle = memoizeByRecord((note: Note): string | null => {
  const title = normalizeNoteText(note.title)
  if (saysSomething(title)) return title
  const {transcriptText = '', transcript = ''} = getNoteAudioMetadata(note) ?? {}
  const borrowed =
    firstLine(note.text) ??
    firstLine(note.summary) ??
    [transcriptText, transcript].find(saysSomething) ??
    [extractTextFromNoteContent(note.content)].find(saysSomething)
  return borrowed?.slice(0, MAX_DERIVED_TITLE_LENGTH) ?? null
})

/** A note without a title is called by the first thing that it says. */
export const getDisplayNoteTitle = (note: Note): string =>
  getOwnTitle(note) ??
  (isAudioNote(note) ? notesScreenCopy.meetingRecording : notesScreenCopy.untitled)

const NO_WORKSPACE_NAMES = new Set(['без пространства', 'no workspace'])

/** Old accounts have a project that stands for none. */
export const isNoWorkspaceName = (name: string | null | undefined): boolean =>
  NO_WORKSPACE_NAMES.has(normalizeNoteText(name).toLowerCase())

export function resolveFeedWorkspace(
  note: Note,
  workspaces: readonly Workspace[],
): Workspace | null {
  const workspace = findRecordWorkspace(note, workspaces)
  return workspace && !isNoWorkspaceName(workspace.name) ? workspace : null
}
