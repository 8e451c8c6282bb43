/*
 * Tests how search replies become list items, and how the search sheet treats incomplete results
 * and late replies. Most tests pass handwritten hits through resolveSearchResults, with a lookup
 * function in place of the device's stored records. The last one renders the sheet with an
 * apiFetch whose promises the test resolves itself, so it decides when each reply arrives. Labels
 * are compared in English.
 */
import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import type {CalendarEvent, Task, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../testing/ScreenFrame'
import {withTimeZone} from '../../testing/timeZone'
import {
  eventSearch,
  noteSearch,
  type RecordSearchConfig,
  resolveSearchResults,
  type SearchedRecord,
  taskSearch,
} from './results'
import {SmartSearchSheet} from './SmartSearchSheet'

beforeAll(() => i18n.setLanguage('en'))

/**
 * The extra whitespace checks that workspace names are collapsed, here to "Home plans".
 */
const home = {id: 'home', name: ' Home\n plans '} as Workspace

const tasksIn = (items: unknown, stored: Task[] = []) =>
  resolveSearchResults(taskSearch, {items}, id => stored.find(task => task.id === id), [home])

test('stored records take precedence over the fields in the response', () => {
  const milk: Task = {id: 'milk', title: 'Buy milk', workspaceId: 'home'}
  // The second hit repeats "milk" through task.id instead of taskId and is dropped as a duplicate.
  // For "tax", the empty task title falls back to the title of the hit. The last four entries have
  // no usable ID or are no records, so they yield nothing.
  const hits = [
    {taskId: 'milk', title: 'Old title', task: {id: 'milk', workspaceId: 'work'}},
    {task: {id: 'milk', title: 'Again'}},
    {
      taskId: 'tax',
      task: {title: ''},
      title: '  Pay \n taxes ',
      text: 'Soon',
      workspaceId: 'home',
    },
    {taskId: 'bare', title: ' '},
    {title: 'Without an id'},
    {taskId: 7},
    'no hit',
    null,
  ]
  expect(tasksIn(hits, [milk])).toMatchObject([
    {id: 'milk', record: milk, isStored: true, title: 'Buy milk', workspaceName: 'Home plans'},
    {
      id: 'tax',
      isStored: false,
      title: 'Pay taxes',
      workspaceName: 'Home plans',
      snippet: 'Soon',
      record: {id: 'tax', status: 'inbox', priority: 'none'},
    },
    {id: 'bare', title: 'Untitled', workspaceName: 'No workspace', snippet: '', dateLabel: ''},
  ])
})

test.each([
  ['task', taskSearch],
  ['event', eventSearch],
  ['note', noteSearch],
] as const)('a found %s shows its workspace, even if only the hit names it', (field, kind) => {
  const search = kind as RecordSearchConfig<SearchedRecord>
  // The workspace comes from the hit, then from the embedded record, then from the hit again
  // because the stored record has a null workspaceId.
  const items = [
    {[`${field}Id`]: 'a', workspaceId: 'home'},
    {[field]: {id: 'b', workspaceId: 'home'}},
    {[`${field}Id`]: 'stored', workspaceId: 'home'},
  ]
  const stored = {id: 'stored', title: 'Milk', workspaceId: null} as SearchedRecord
  const findStored = (id: string) => (id === stored.id ? stored : undefined)
  const results = resolveSearchResults(search, {items}, findStored, [home])
  expect(results.map(({workspaceName}) => workspaceName)).toEqual(items.map(() => 'Home plans'))
})

test.each([undefined, '', {}, {items: 'none'}, []])('response %j contains no results', reply => {
  expect(resolveSearchResults(taskSearch, reply, () => undefined, [])).toEqual([])
})

// The limit is 220 UTF-16 units. At 221, the text is cut to 217 and gets an ellipsis. In the last
// case the emoji takes units 216 and 217, so the cut keeps only its first half, which is then
// removed, leaving 216 letters.
test.each([
  ['a snippet of maximum length', 'x'.repeat(220), 'x'.repeat(220)],
  ['a longer snippet', 'x'.repeat(221), `${'x'.repeat(217)}…`],
  ['a snippet cut inside an emoji', `${'x'.repeat(216)}😀${'x'.repeat(9)}`, `${'x'.repeat(216)}…`],
])('%s', (_situation, summary, snippet) => {
  expect(tasksIn([{taskId: 't', summary}])[0]!.snippet).toBe(snippet)
})

/**
 * Months count from 0, so 4 means May. The time is built in the local zone, which keeps the
 * expected day the same wherever the test runs.
 */
const at = (day: number, hour = 12) => new Date(2026, 4, day, hour).toISOString()

// If scheduledAt is set, it decides both the prefix and whether a time is shown. In the last case,
// deadlineHasTime therefore has no effect.
test.each<[string, Partial<Task>, string]>([
  ['a date', {scheduledAt: at(4)}, 'Scheduled: May 4'],
  ['a deadline with a time', {deadline: at(5), deadlineHasTime: true}, 'Due: May 5, 12:00 PM'],
  [
    'both',
    {scheduledAt: at(4), deadline: at(5), deadlineHasTime: true, scheduledHasTime: false},
    'Scheduled: May 4',
  ],
])('a task with %s', (_situation, task, dateLabel) => {
  expect(tasksIn([{taskId: 't', task}])[0]!.dateLabel.replace(/\s/g, ' ')).toBe(dateLabel)
})

/**
 * Whitespace characters are turned into plain spaces, so a no-break space in a formatted time
 * doesn't fail the comparison.
 */
const eventLabel = (event: Partial<CalendarEvent>) =>
  resolveSearchResults(
    eventSearch,
    {items: [{event: {id: 'e', ...event}}]},
    () => undefined,
    [],
  )[0]!.dateLabel.replace(/\s/g, ' ')

test('an event is shown on its local date in every time zone', () => {
  expect(eventLabel({date: at(4), start: '09:00'})).toBe('May 4')
  expect(eventLabel({start: at(4, 9)})).toBe('May 4, 09:00 AM')
  const allDay = {date: '2026-05-04', allDay: true}
  // Midnight UTC on May 4 is still the evening of May 3 in New York, so reading the date as UTC
  // would give the wrong day here.
  expect(withTimeZone('America/New_York', () => eventLabel(allDay))).toBe('May 4')
})

afterEach(() => jest.useRealTimers())

test('an incomplete result is fetched before it opens, and a late response is ignored', async () => {
  const opened: unknown[] = []
  const answers: ((reply: unknown) => void)[] = []
  const apiFetch = () => new Promise(resolve => answers.push(resolve))
  const answer = (index: number, ...ids: string[]) =>
    act(async () => answers[index]!({items: ids.map(taskId => ({taskId}))}))
  const stored: Task = {id: 'stored', title: 'Buy milk'}
  const sheet = (visible: boolean) => (
    <AuthContext value={{apiFetch} as unknown as AuthContextValue}>
      <ScreenFrame>
        <SmartSearchSheet
          visible={visible}
          initialQuery=" milk "
          kind={taskSearch}
          workspaces={[]}
          findStored={id => (id === stored.id ? stored : undefined)}
          readRecord={async id => ({id, title: 'Whole'})}
          onClose={() => {}}
          onOpen={(_id, record) => opened.push(record)}
        />
      </ScreenFrame>
    </AuthContext>
  )
  jest.useFakeTimers()
  const {rerender} = await render(sheet(true))
  await act(async () => jest.advanceTimersByTime(500))
  // The initial query alone sends no request, even after a wait; pressing submit does.
  expect(answers).toHaveLength(0)
  await fireEvent.press(screen.getByTestId('tasks-smart-search-submit'))
  await answer(0, 'stored', 'thin')
  await fireEvent.press(screen.getByTestId('tasks-smart-search-result-thin'))
  await fireEvent.press(screen.getByTestId('tasks-smart-search-result-stored'))
  expect(opened).toEqual([{id: 'thin', title: 'Whole'}, stored])

  await fireEvent.press(screen.getByTestId('tasks-smart-search-submit'))
  // Closing the sheet raises the request number, so the reply to the second search is outdated
  // even though the sheet is open again when it arrives.
  await rerender(sheet(false))
  await rerender(sheet(true))
  await answer(1, 'late')
  expect(screen.queryByTestId('tasks-smart-search-result-late')).toBeNull()
  expect(screen.getByText(/Describe what you need/)).toBeOnTheScreen()
})
