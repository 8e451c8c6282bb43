/*
 * Checks how phases get their dates, state and label, and how completing one changes the others.
 * Planned dates are local calendar days, so the shared `now` is built from local parts and one
 * test sets the time zone itself.
 */
import type {WorkspacePhase} from '@/data/types'
import {withTimeZone} from '../../testing/timeZone'
import {
  completePhaseLifecycle,
  fromPhaseDate,
  getDerivedPhasePlannedStart,
  getPhaseScheduleLabel,
  getPhaseScheduleState,
  isPhaseCompletable,
  toPhaseDate,
} from './phaseSchedule'

const phase = (fields: Partial<WorkspacePhase>): WorkspacePhase => ({title: 'Phase', ...fields})
/**
 * IDs follow the position, so `p1` is the second phase. The completion tests rely on this.
 */
const phases = (...statuses: WorkspacePhase['status'][]) =>
  statuses.map((status, index) => phase({id: `p${index}`, status}))

// `Date` rolls impossible days over: 2025-02-29 becomes 1 March, which no longer matches the
// input, so the result is null. 2024 is a leap year and keeps its 29 February.
test.each([
  ['2024-02-29', true],
  ['2025-02-29', false],
  ['2025-04-31', false],
  ['2025-13-01', false],
  ['2025-00-10', false],
  ['2025-1-05', false],
  [' 2025-01-05 ', false],
  ['2025-01-05T00:00:00.000Z', false],
  ['', false],
])('"%s" as a day: %s', (text, isDay) => {
  const day = fromPhaseDate(text)
  expect(day && toPhaseDate(day)).toBe(isDay ? text : null)
})

// Null and a missing field differ: null means "no date" and stops the fallback to older fields,
// while a missing field allows it. The creation date is passed in each case but must not show up,
// since it only applies to the first phase.
test.each([
  [
    'on the day after the previous phase’s end, across the year',
    [phase({plannedEnd: '2024-12-31'}), phase({})],
    '2025-01-01',
  ],
  [
    'on its older startDate when the previous phase has no end',
    [phase({}), phase({startDate: '2025-03-01'})],
    '2025-03-01',
  ],
  [
    'never when plannedStart is null',
    [phase({plannedEnd: '2024-12-31'}), phase({plannedStart: null})],
    null,
  ],
  [
    'never when the previous plannedEnd was removed',
    [phase({plannedEnd: null, dueDate: '2024-12-31'}), phase({})],
    null,
  ],
])('the second phase begins %s', (_when, list, expected) => {
  expect(getDerivedPhasePlannedStart(list, 1, '2024-01-01')).toBe(expected)
})

// 03:30 UTC on 10 March is 23:30 on 9 March in New York, so taking the day from the UTC text would
// be one day off.
test('the first phase begins on the creation day in the user’s time zone', () => {
  const created = '2025-03-10T03:30:00.000Z'
  const start = withTimeZone('America/New_York', () =>
    getDerivedPhasePlannedStart([phase({})], 0, created),
  )
  expect(start).toBe('2025-03-09')
})

/**
 * The afternoon of 10 March 2025, as months count from 0. A phase that ends on this day isn't
 * overdue yet.
 */
const now = new Date(2025, 2, 10, 15)
// A `dueDate` with a time isn't read as a day, so it is neither overdue nor shown in the label,
// yet it still counts as a date and makes the phase scheduled. Completion wins over a past end
// date.
test.each([
  ['overdue', {plannedEnd: '2025-03-09'}, 'Mar 9, 2025'],
  [
    'scheduled',
    {plannedStart: '2025-03-01', plannedEnd: '2025-03-10'},
    'Mar 1, 2025 – Mar 10, 2025',
  ],
  ['completed', {plannedEnd: '2025-03-09', completedAt: '2025-03-12T10:00:00.000Z'}, 'Mar 9, 2025'],
  ['scheduled', {dueDate: '2025-03-01T10:00:00.000Z'}, ''],
  ['unscheduled', {plannedEnd: null, dueDate: '2025-03-01'}, ''],
] as const)('a phase is %s: %j', (state, fields, label) => {
  expect(getPhaseScheduleState(phase(fields), now)).toBe(state)
  expect(getPhaseScheduleLabel(phase(fields))).toBe(label)
})

// The next phase is searched for only after the completed one, so earlier open phases stay
// planned. With two current phases the first is completed, and the other goes back to planned.
test.each([
  [
    'the next open phase becomes current',
    ['done', 'current', 'planned'],
    1,
    ['done', 'done', 'current'],
  ],
  [
    'earlier open phases are skipped',
    ['planned', 'current', 'planned'],
    1,
    ['planned', 'done', 'current'],
  ],
  [
    'after the last phase none is current',
    ['done', 'planned', 'current'],
    2,
    ['done', 'planned', 'done'],
  ],
  ['a phase that isn’t current stays unchanged', ['current', 'planned'], 1, ['current', 'planned']],
  [
    'only one phase is current',
    ['current', 'planned', 'current'],
    0,
    ['done', 'current', 'planned'],
  ],
] as [string, WorkspacePhase['status'][], number, string[]][])(
  'when a phase is completed, %s',
  (_rule, statuses, index, expected) => {
    const before = phases(...statuses)
    const after = completePhaseLifecycle(before, `p${index}`, now)
    expect(after.map(({status}) => status)).toEqual(expected)
    // Compares with a freshly built list to show that the input wasn't changed.
    expect(before).toEqual(phases(...statuses))
  },
)

// The active phase's ID and the requested one are both undefined here, so they match.
test('without IDs, the current phase is completed', () => {
  const old = phases('done', 'current', 'planned').map(({id: _id, ...rest}) => rest)
  const after = completePhaseLifecycle(old, undefined, now)
  expect(after.map(({status}) => status)).toEqual(['done', 'done', 'current'])
})

// Nothing open follows `p2`, so no phase becomes current. The active phase is then the first open
// one, `p1`.
test('a skipped phase can be completed after a later one', () => {
  const left = completePhaseLifecycle(phases('done', 'planned', 'current'), 'p2', now)
  expect(isPhaseCompletable(left, 'p1')).toBe(true)
  expect(left[2]).toMatchObject({completedAt: now.toISOString(), closedAt: now.toISOString()})
})
