/*
 * Builds rows from groups of numbered tasks and compares them as short texts, which show the
 * header's state and total, the visible tasks and the number of hidden ones. The last two tests
 * cover when the completed group may be folded and when row objects are reused.
 */
import type {Task} from '@/data/types'
import type {TaskGroupId} from './constants'
import {buildListRows, isCompletedGroupCollapsed, type ListRow} from './listRows'

const tasks = (count: number): Task[] =>
  Array.from({length: count}, (_, index) => ({id: `${index + 1}`, title: ''}))

/**
 * `areShown` follows `isOpen` unless it is set, so only the animation case has a folded header
 * with visible tasks.
 */
const rowsOf = (
  id: TaskGroupId,
  count: number,
  {
    isExpanded = false,
    isOpen = true,
    areShown = isOpen,
  }: {isExpanded?: boolean; isOpen?: boolean; areShown?: boolean} = {},
) =>
  buildListRows([{id, label: id, tasks: tasks(count)}], {
    expandedGroupIds: new Set<TaskGroupId>(isExpanded ? [id] : []),
    isCompletedOpen: isOpen,
    areCompletedShown: areShown,
  })

/** Formats rows as "open 5: 1 2 3 4 and 1 more". */
const formatRows = (rows: ListRow[]) =>
  rows
    .map(row => {
      if (row.kind === 'header') return `${row.isOpen ? 'open' : 'folded'} ${row.count}:`
      return row.kind === 'more' ? `and ${row.hiddenCount} more` : row.task.id
    })
    .join(' ')

// The limits come from `TASK_GROUP_LIMITS`: of five overdue tasks 4 are shown and 1 is hidden,
// while the header still counts 5. Exactly seven upcoming tasks fit their limit, so no “more” row
// follows.
test.each([
  ['five overdue tasks', rowsOf('overdue', 5), 'open 5: 1 2 3 4 and 1 more'],
  [
    'all overdue tasks of an expanded group',
    rowsOf('overdue', 5, {isExpanded: true}),
    'open 5: 1 2 3 4 5',
  ],
  ['seven upcoming tasks', rowsOf('upcoming', 7), 'open 7: 1 2 3 4 5 6 7'],
  ['eight upcoming tasks', rowsOf('upcoming', 8), 'open 8: 1 2 3 4 5 6 7 and 1 more'],
  ['all tasks for today', rowsOf('today', 9), 'open 9: 1 2 3 4 5 6 7 8 9'],
  ['a collapsed completed group', rowsOf('completed', 2, {isOpen: false}), 'folded 2:'],
  [
    'completed tasks during the collapse animation',
    rowsOf('completed', 2, {isOpen: false, areShown: true}),
    'folded 2: 1 2',
  ],
])('%s', (_what, rows, expected) => {
  expect(formatRows(rows)).toBe(expected)
})

test('the completed group can be collapsed on every tab except its own', () => {
  const folded = new Set<TaskGroupId>(['completed'])
  expect([
    isCompletedGroupCollapsed('all', folded),
    isCompletedGroupCollapsed('completed', folded),
  ]).toEqual([true, false])
  expect(isCompletedGroupCollapsed('all', new Set())).toBe(false)
})

test('an unchanged task keeps the same row object', () => {
  const group = {id: 'today', label: 'Today', tasks: tasks(2)} as const
  const options = {
    expandedGroupIds: new Set<TaskGroupId>(),
    isCompletedOpen: true,
    areCompletedShown: true,
  }
  const before = buildListRows([group], options)
  // The copy keeps its ID but is a new object, so its row must be rebuilt under the same key.
  // Index 0 is the header, so the tasks are at 1 and 2.
  const changed = {...group.tasks[1]!, title: 'Milk'}
  const after = buildListRows([{...group, tasks: [group.tasks[0]!, changed]}], options)
  expect(after[1]).toBe(before[1])
  expect(after[2]).not.toBe(before[2])
  expect(after[2]!.key).toBe(before[2]!.key)
})
