/*
 * Tests the feed from titles and dates through filtering, searching and sorting to day groups. The
 * helpers build small notes with distinct IDs and run the whole query with neutral defaults, so a
 * test names just the fields it is about. Dates are built in local time, as the feed compares
 * local days.
 */
import type {Note, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {
  compareFeedNotes,
  countNotesByTab,
  DEFAULT_NOTES_FILTERS,
  filterAndSortFeedNotes,
  getWorkspaceFilterOptions,
  groupNotesByDay,
  type NotesFeedQuery,
} from './feed'
import {getDisplayNoteTitle, getFeedNoteDate} from './noteDisplay'

// The default titles and day labels expected below are English.
beforeAll(() => i18n.setLanguage('en'))

/**
 * Takes months from 1, unlike `Date`. The default of noon keeps a note away from the day's edges,
 * and tests of those edges pass an hour.
 */
const at = (year: number, month: number, day: number, hour = 12) =>
  new Date(year, month - 1, day, hour).toISOString()
/**
 * March 16, 2026 at 9:00, as `Date` counts months from 0. Notes made at noon on that day are
 * therefore later than `today`.
 */
const today = new Date(2026, 2, 16, 9)

let made = 0
/**
 * `updatedAt` is set after the spread, so a field passed as undefined can't erase the default.
 */
const makeNote = (fields: Partial<Note> = {}): Note => {
  made += 1
  const updatedAt = fields.updatedAt ?? at(2026, 3, 16)
  return {
    id: `n${made}`,
    title: `Note ${made}`,
    text: '',
    content: {type: 'doc', content: []},
    ...fields,
    updatedAt,
  }
}
const makeWorkspace = (id: string, name: string) => ({id, name}) as Workspace

/**
 * The neutral query lets every note through, newest first, until a test overrides a part of it.
 */
const list = (notes: Note[], query: Partial<NotesFeedQuery> = {}) =>
  filterAndSortFeedNotes(notes, {
    workspaces: [],
    tab: 'all',
    filters: DEFAULT_NOTES_FILTERS,
    searchText: '',
    sort: 'recent',
    today,
    ...query,
  })
const titles = (notes: readonly Note[]) => notes.map(({title}) => title)

test.each([
  ['its full title', {title: 'x'.repeat(95)}, 'x'.repeat(95)],
  [
    'the first non-empty line of its text',
    {title: ' UnTitled ', text: '\n  \r\nCall  Anna'},
    'Call Anna',
  ],
  [
    'a summary instead of a placeholder title',
    {title: 'Без названия', summary: 'untitled\nPlans'},
    'Plans',
  ],
  ['the first 90 characters of a long line', {title: '', text: 'y'.repeat(95)}, 'y'.repeat(90)],
  ['the default title of a recording', {title: '', kind: 'call'}, 'Meeting recording'],
  ['nothing', {title: ''}, 'Untitled'],
])('a note is titled by %s', (_situation, fields, expected) => {
  expect(getDisplayNoteTitle(makeNote(fields))).toBe(expected)
})

test('a recording is dated by its creation, other notes by their last change', () => {
  const dates = {createdAt: at(2026, 3, 15), updatedAt: at(2026, 3, 16)}
  expect(getFeedNoteDate(makeNote({...dates, kind: 'call'})).getDate()).toBe(15)
  expect(getFeedNoteDate(makeNote(dates)).getDate()).toBe(16)
})

// The week starts six days back, at the first moment of March 10, and has no end, so April 1
// passes. In the last case, February 31 overflows by three days, as February 2026 has 28, and the
// window starts on March 3.
test.each([
  [
    'today',
    'today',
    today,
    [at(2026, 3, 16, 0), at(2026, 3, 16, 23)],
    [at(2026, 3, 15), at(2026, 3, 17)],
  ],
  ['week', 'week', today, [at(2026, 3, 10, 0), at(2026, 4, 1)], [at(2026, 3, 9, 23)]],
  ['month', 'month', new Date(2026, 2, 15), [at(2026, 2, 15, 0)], [at(2026, 2, 14, 23)]],
  [
    'month, when the previous one is shorter',
    'month',
    new Date(2026, 2, 31),
    [at(2026, 3, 3, 0)],
    [at(2026, 3, 2, 23)],
  ],
] as const)('%s', (_situation, date, now, inside, outside) => {
  // The date doubles as the title, which identifies the notes that were kept. Sets are compared
  // because the order doesn't matter here.
  const notes = [...inside, ...outside].map(updatedAt => makeNote({title: updatedAt, updatedAt}))
  const shown = list(notes, {today: now, filters: {...DEFAULT_NOTES_FILTERS, date}})
  expect(new Set(titles(shown))).toEqual(new Set(inside))
})

test('an old project named "No workspace" is treated as none', () => {
  const old = makeWorkspace('old', '  No   WORKSPACE ')
  const real = makeWorkspace('real', 'Garden')
  // The first "real" wins over "Again". The first "old" is skipped for its name before its ID is
  // recorded, so the later "Now named" can still take that ID.
  const workspaces = [old, real, makeWorkspace('real', 'Again'), makeWorkspace('old', 'Now named')]
  expect(getWorkspaceFilterOptions(workspaces).map(({name}) => name)).toEqual([
    'Garden',
    'Now named',
  ])

  const notes = [
    makeNote({title: 'a', workspaceId: 'old'}),
    makeNote({title: 'b', workspaceId: 'real'}),
  ]
  const within = (workspace: string) =>
    titles(list(notes, {workspaces: [old, real], filters: {...DEFAULT_NOTES_FILTERS, workspace}}))
  expect(within('none')).toEqual(['a'])
  expect(within('real')).toEqual(['b'])
  // Note "a" belongs to the old project, whose name must not become searchable text.
  expect(titles(list(notes, {workspaces: [old, real], searchText: 'workspace'}))).toEqual([])
  expect(titles(list(notes, {workspaces: [old, real], searchText: ' gArD'}))).toEqual(['b'])
})

test("search includes content, dates and the project's current name", () => {
  const content = {
    type: 'doc',
    content: [{type: 'paragraph', content: [{type: 'text', text: 'Leaky roof'}]}],
  } as const
  const note = makeNote({
    workspaceId: 'w',
    workspace: makeWorkspace('w', 'Home'),
    content: content as unknown as Note['content'],
    createdAt: at(2019, 5, 4),
  })
  // Builds a new `workspaces` array for each call, so the text cached for this note isn't reused
  // after the project is renamed.
  const finds = (searchText: string, name = 'Home') =>
    list([note], {searchText, workspaces: [makeWorkspace('w', name)]}).length === 1
  expect(finds('roof')).toBe(true)
  expect(finds('2019')).toBe(true)
  // The note carries its own copy of the project, named "Home", but the name in the list is the
  // one searched.
  expect(finds('house')).toBe(false)
  expect(finds('house', 'House')).toBe(true)
})

test('equal titles keep their order in both directions', () => {
  const notes = ['b', 'яблоко', 'B', 'Ёлка', 'а'].map(title => makeNote({title}))
  // "b" and "B" are equal to the collator. `toSorted` copies the array, so the second sort starts
  // from the original order as well, and "b" stays first both times.
  expect(titles(notes.toSorted(compareFeedNotes('title_asc')))).toEqual([
    'а',
    'Ёлка',
    'яблоко',
    'b',
    'B',
  ])
  expect(titles(notes.toSorted(compareFeedNotes('title_desc')))).toEqual([
    'b',
    'B',
    'яблоко',
    'Ёлка',
    'а',
  ])
})

test('tab and type filters are combined', () => {
  const notes = [
    makeNote({pinned: true, kind: 'call'}),
    makeNote(),
    makeNote({eventId: 'e', kind: ''}),
  ]
  expect(countNotesByTab(notes)).toEqual({all: 3, notes: 1, meetings: 2, pinned: 1})
  // Tab and type must both match: the pinned note is a call, so the text filter leaves nothing.
  const narrowed = (type: 'text' | 'meeting') =>
    list(notes, {tab: 'pinned', filters: {...DEFAULT_NOTES_FILTERS, type}}).length
  expect([narrowed('meeting'), narrowed('text')]).toEqual([1, 0])
})

test("notes are grouped by day, in the order of each day's first note", () => {
  const days = [
    at(2026, 3, 17),
    at(2026, 3, 16),
    at(2025, 12, 1),
    at(2026, 3, 15),
    at(2026, 3, 16, 1),
  ]
  const groups = groupNotesByDay(
    days.map(updatedAt => makeNote({updatedAt})),
    today,
  )
  // The last note joins the first one of March 16 although others lie between them. March 17 is
  // after `today` and gets a plain date, and the year appears only when it differs.
  expect(groups.map(({label, notes}) => [label, notes.length])).toEqual([
    ['March 17', 1],
    ['Today', 2],
    ['December 1, 2025', 1],
    ['Yesterday', 1],
  ])
})
