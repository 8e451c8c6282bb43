/*
 * Turns the loaded notes into what the feed shows. `filterAndSortFeedNotes` collects one test per
 * active filter, keeps the notes that pass them all and sorts the result, which `groupNotesByDay`
 * can then split into days. Titles, dates and projects come from the same `noteDisplay` helpers
 * throughout, so filtering, sorting and grouping agree with each other. The only state is a cache
 * of search texts, tied to the identity of the note objects and of the `workspaces` array.
 */
import {getNoteAudioPreview, isAudioNote} from '@/data/model/audioMetadata'
import {extractTextFromNoteContent} from '@/data/model/noteContent'
import type {Note, Workspace} from '@/data/types'
import {
  addDays,
  formatDate,
  formatRelativeDay,
  getDateKey,
  safeDate,
  startOfDay,
} from '@/i18n/dates'
import {getDateTimeLocale} from '@/i18n/locale'
import {notesScreenCopy} from './copy'
import {
  getDisplayNoteTitle,
  getFeedNoteDate,
  isNoWorkspaceName,
  resolveFeedWorkspace,
} from './noteDisplay'

/** Filters, sorts and groups the notes of the Notes tab. */

export const NOTES_TABS = ['all', 'notes', 'meetings', 'pinned'] as const
export type NotesTab = (typeof NOTES_TABS)[number]

export const NOTE_TYPE_FILTERS = ['all', 'text', 'meeting', 'pinned'] as const
export type NoteTypeFilter = (typeof NOTE_TYPE_FILTERS)[number]

export const NOTE_DATE_FILTERS = ['any', 'today', 'week', 'month'] as const
export type NoteDateFilter = (typeof NOTE_DATE_FILTERS)[number]

export const NOTE_SORT_ORDERS = [
  'recent',
  'oldest',
  'title_asc',
  'title_desc',
  'workspace',
] as const
export type NoteSortOrder = (typeof NOTE_SORT_ORDERS)[number]

export interface NotesFeedFilters {
  /** "all", "none" or a project ID. */
  workspace: string
  type: NoteTypeFilter
  date: NoteDateFilter
}

export const DEFAULT_NOTES_FILTERS: NotesFeedFilters = {workspace: 'all', type: 'all', date: 'any'}

/**
 * Counts filters that differ from the defaults: `{workspace: 'none', type: 'all', date: 'week'}`
 * gives 2.
 */
export const countActiveNoteFilters = ({workspace, type, date}: NotesFeedFilters): number =>
  Number(workspace !== 'all') + Number(type !== 'all') + Number(date !== 'any')

type NoteTest = (note: Note) => boolean

const isPinned: NoteTest = note => note.pinned === true
const isText: NoteTest = note => !isAudioNote(note)

/** Predicates for the tabs and for the type filter; "all" has none. */
const TAB_TESTS = {notes: isText, meetings: isAudioNote, pinned: isPinned}
/**
 * The keys must cover every filter value except "all", because the query indexes this object
 * directly.
 */
const TYPE_TESTS = {text: isText, meeting: isAudioNote, pinned: isPinned}

export const countNotesByTab = (notes: readonly Note[]): Record<NotesTab, number> => {
  // Text notes are the complement of recordings, so one pass gives both counts. Pinned notes are
  // counted again within them, so the tabs don't add up to "all".
  const meetings = notes.filter(isAudioNote).length
  return {
    all: notes.length,
    notes: notes.length - meetings,
    meetings,
    pinned: notes.filter(isPinned).length,
  }
}

/** Returns the projects to filter by, without duplicates. */
export function getWorkspaceFilterOptions(workspaces: readonly Workspace[]): Workspace[] {
  const options = new Map<string, Workspace>()
  for (const workspace of workspaces) {
    const {id, name} = workspace
    // The name is checked before the ID is stored, so an entry that stands for no project doesn't
    // block a later, named one with the same ID.
    if (id && !isNoWorkspaceName(name) && !options.has(id)) options.set(id, workspace)
  }
  return [...options.values()]
}

/**
 * Returns the earliest date that passes the filter. If the previous month is shorter, the date
 * overflows into the current one.
 */
function windowStart(date: NoteDateFilter, today: Date): Date | null {
  // Today and the six days before it: on March 16 the window starts at midnight on March 10.
  if (date === 'week') return addDays(startOfDay(today), -6)
  if (date === 'month') {
    // On March 31, 2026 this asks for February 31 and gets March 3. In January, month -1 becomes
    // December of the previous year.
    return new Date(today.getFullYear(), today.getMonth() - 1, today.getDate())
  }
  return null
}

function dateTest(date: NoteDateFilter, today: Date): NoteTest | undefined {
  // Compares whole days, so a note dated tomorrow fails. The week and month windows have just a
  // lower bound and let later dates through.
  if (date === 'today') {
    const key = getDateKey(today)
    return note => getDateKey(getFeedNoteDate(note)) === key
  }
  const start = windowStart(date, today)
  return start ? note => getFeedNoteDate(note) >= start : undefined
}

const FULL_DATE = {day: 'numeric', month: 'short', year: 'numeric'} as const

/** Returns all text that the search matches. */
export function buildNoteSearchText(note: Note, workspaces: readonly Workspace[]): string {
  const {title, summary, text, content, createdAt, updatedAt, sync} = note
  // Takes the first usable date, down to the current time, so there is always a date to format for
  // the search.
  const changedAt =
    safeDate(updatedAt) ?? safeDate(createdAt) ?? safeDate(sync?.updatedAt) ?? new Date()
  return [
    title,
    summary,
    text,
    getNoteAudioPreview(note),
    extractTextFromNoteContent(content),
    resolveFeedWorkspace(note, workspaces)?.name,
    formatDate(createdAt, FULL_DATE),
    formatDate(changedAt, FULL_DATE),
  ]
    .filter(Boolean)
    .join(' ')
}

/**
 * Entries disappear with their notes. An edited note must be a new object, because one changed in
 * place would keep its old text.
 */
const searchTexts = new WeakMap<Note, {locale: string; workspaces: unknown; text: string}>()

/** Cached per note, because extracting text from long documents on every keystroke is slow. */
function getSearchText(note: Note, workspaces: readonly Workspace[]): string {
  const locale = getDateTimeLocale()
  const known = searchTexts.get(note)
  // Compares the projects by identity: a renamed project is noticed if it arrives in a new array,
  // but building an array for every render would defeat the cache.
  if (known?.locale === locale && known.workspaces === workspaces) return known.text
  const text = buildNoteSearchText(note, workspaces).toLowerCase()
  searchTexts.set(note, {locale, workspaces, text})
  return text
}

// Always the Russian collation, so that titles in both alphabets have the same order in every
// language.
const titleOrder = new Intl.Collator('ru', {sensitivity: 'base'})

export function compareFeedNotes(
  sort: NoteSortOrder,
  workspaces: readonly Workspace[] = [],
): (a: Note, b: Note) => number {
  // Subtracts timestamps, so a later `b` gives a positive result and comes first.
  const newestFirst = (a: Note, b: Note) => Number(getFeedNoteDate(b)) - Number(getFeedNoteDate(a))
  const byTitle = (a: Note, b: Note) =>
    titleOrder.compare(getDisplayNoteTitle(a), getDisplayNoteTitle(b))
  const workspaceName = (note: Note) =>
    resolveFeedWorkspace(note, workspaces)?.name || notesScreenCopy.noWorkspace
  // Reverse orders swap the arguments instead of reversing the list. Equal notes then still
  // compare as 0 and keep their order, as the sort is stable.
  switch (sort) {
    case 'oldest':
      return (a, b) => newestFirst(b, a)
    case 'title_asc':
      return byTitle
    case 'title_desc':
      return (a, b) => byTitle(b, a)
    case 'workspace':
      // Notes without a project are sorted under the translated "no workspace" name, among the
      // real names. Within a project the newest come first.
      return (a, b) => titleOrder.compare(workspaceName(a), workspaceName(b)) || newestFirst(a, b)
    default:
      return newestFirst
  }
}

export interface NotesFeedQuery {
  workspaces: readonly Workspace[]
  tab: NotesTab
  filters: NotesFeedFilters
  searchText: string
  sort: NoteSortOrder
  /** Any time on the current day. */
  today: Date
}

export function filterAndSortFeedNotes(
  notes: readonly Note[],
  {workspaces, tab, filters, searchText, sort, today}: NotesFeedQuery,
): Note[] {
  const tests: NoteTest[] = []
  if (tab !== 'all') tests.push(TAB_TESTS[tab])
  if (filters.type !== 'all') tests.push(TYPE_TESTS[filters.type])
  const inWindow = dateTest(filters.date, today)
  if (inWindow) tests.push(inWindow)
  if (filters.workspace !== 'all') {
    // A note without a project resolves to no ID, so "none" is matched as undefined.
    const wanted = filters.workspace === 'none' ? undefined : filters.workspace
    tests.push(note => resolveFeedWorkspace(note, workspaces)?.id === wanted)
  }
  // Lowercased like the cached text, so that the search ignores case. A query of spaces adds no
  // test.
  const query = searchText.trim().toLowerCase()
  if (query !== '') tests.push(note => getSearchText(note, workspaces).includes(query))
  // `filter` returns a new array, so sorting it in place leaves the caller's list alone. With no
  // tests, every note passes.
  return notes
    .filter(note => tests.every(test => test(note)))
    .sort(compareFeedNotes(sort, workspaces))
}

export interface NoteDayGroup {
  /** Local date, "YYYY-MM-DD". */
  id: string
  label: string
  notes: Note[]
}

function dayLabel(date: Date, today: Date): string {
  const isThisYear = date.getFullYear() === today.getFullYear()
  // Days other than today and yesterday fall back to a date, which includes the year only if it
  // isn't the current one.
  return (
    formatRelativeDay(date, {now: today, keys: ['today', 'yesterday']}) ??
    formatDate(date, {day: 'numeric', month: 'long', ...(!isThisYear && {year: 'numeric'})})
  )
}

/** Groups notes by day, in the order of each day's first note. */
export function groupNotesByDay(notes: readonly Note[], today: Date = new Date()): NoteDayGroup[] {
  const groups = new Map<string, NoteDayGroup>()
  for (const note of notes) {
    const date = getFeedNoteDate(note)
    const id = getDateKey(date)
    // Looks the day up among all groups and not just the last, so notes of one day needn't be
    // adjacent, as when sorted by title.
    const group = groups.get(id)
    if (group) group.notes.push(note)
    else groups.set(id, {id, label: dayLabel(date, today), notes: [note]})
  }
  return [...groups.values()]
}
