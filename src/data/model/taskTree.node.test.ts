import fc from 'fast-check'
import type {Task} from '@/data/types'
import {
  attachSubtaskToTaskTree,
  canonicalizeTaskHierarchy,
  findTaskInTree,
  replaceTaskInTaskTree,
} from './taskTree'

const make = (id: string, fields: Partial<Task> = {}): Task => ({id, title: id, ...fields})

/** Formats a tree. "p(c d) a<x": c and d are subtasks of p, and the parent x of a is missing. */
const outline = (tasks: readonly Task[], parentId: string | null = null): string =>
  tasks
    .map(task => {
      const children = task.subtasks!.length > 0 ? `(${outline(task.subtasks!, task.id)})` : ''
      return task.id + children + (task.parentId === parentId ? '' : `<${task.parentId}`)
    })
    .join(' ')

test.each([
  ['a flat list', [make('p'), make('c', {parentId: 'p'})], 'p(c)'],
  ['a child before its parent', [make('c', {parentId: ' p '}), make('p')], 'p(c)'],
  ['a nested list', [make('p', {subtasks: [make('c')]})], 'p(c)'],
  [
    'a nested task with a null parentId',
    [make('p', {subtasks: [make('c')]}), make('c', {parentId: null})],
    'p c',
  ],
  ['a missing parent', [make('c', {parentId: 'x'})], 'c<x'],
  ['a task that is its own parent', [make('a', {parentId: 'a'})], 'a'],
  [
    "two tasks that are each other's parent",
    [make('a', {parentId: 'b'}), make('b', {parentId: 'a'})],
    'b(a)',
  ],
  [
    'a cycle with another subtask',
    [
      make('a', {parentId: 'b'}),
      make('b', {parentId: 'c'}),
      make('c', {parentId: 'a'}),
      make('d', {parentId: 'a'}),
    ],
    'c(b(a(d)))',
  ],
  ['a task without an id', [make(' ', {subtasks: [make('c')]}), make('a')], 'a'],
  ['no list', 'tasks', ''],
])('%s becomes a canonical tree', (_situation, tasks, expected) => {
  expect(outline(canonicalizeTaskHierarchy(tasks))).toBe(expected)
})

test("duplicates are merged: the last one's fields at the first one's position", () => {
  const tasks = [make('a', {title: 'Old', noteId: 'n'}), make('b'), make('a', {title: 'New'})]
  expect(canonicalizeTaskHierarchy(tasks)).toEqual([
    {id: 'a', title: 'New', noteId: 'n', parentId: null, subtasks: []},
    {id: 'b', title: 'b', parentId: null, subtasks: []},
  ])
})

const taskOf = (subtasks: fc.Arbitrary<Task[]>): fc.Arbitrary<Task> =>
  fc.record(
    {
      id: fc.constantFrom('a', 'b', 'c', 'd', 'e', 'f', ' a'),
      title: fc.constantFrom('1', '2'),
      parentId: fc.constantFrom('a', 'b', 'c', 'x', '', null, undefined),
      subtasks,
    },
    {requiredKeys: ['id', 'title']},
  )
const leaf = taskOf(fc.constant([]))
const branch = taskOf(fc.array(taskOf(fc.array(leaf, {maxLength: 2})), {maxLength: 3}))

/** Replaces or removes a task. */
const someEdit = fc.record({at: fc.nat(5), change: fc.option(fc.oneof(leaf, branch))})

test('an edit keeps unchanged objects and gives the same tree as a full rebuild', () => {
  fc.assert(
    fc.property(fc.array(branch, {maxLength: 6}), someEdit, (tasks, {at, change}) => {
      const forest = canonicalizeTaskHierarchy(tasks)
      expect(canonicalizeTaskHierarchy(forest)).toBe(forest)
      const edited = forest.flatMap((task, index) =>
        index !== at ? task : change ? {...task, ...change} : [],
      )
      const next = canonicalizeTaskHierarchy(edited, forest)
      expect(next).toEqual(canonicalizeTaskHierarchy(structuredClone(edited)))
      if (!change) expect(next.every(task => forest.includes(task))).toBe(true)
    }),
    {numRuns: 1000},
  )
})

test('finds a task at any depth, breadth first', () => {
  const near = make('c', {title: 'near'})
  const tree = [
    make('a', {subtasks: [make('b', {subtasks: [make('c')]})]}),
    make('d', {subtasks: [near]}),
  ]
  expect(findTaskInTree(tree, ' c ')).toBe(near)
  expect([findTaskInTree(tree, ' '), findTaskInTree(tree, 7), findTaskInTree(null, 'c')]).toEqual([
    undefined,
    undefined,
    undefined,
  ])
})

describe('in a tree', () => {
  const tree = canonicalizeTaskHierarchy([
    make('p', {subtasks: [make('a'), make('b')]}),
    make('q', {subtasks: [make('c')]}),
  ])

  test('a replaced task keeps its position unless its parent changes', () => {
    const renamed = replaceTaskInTaskTree(tree, ' b ', make('x', {title: 'New'}))
    expect(outline(renamed)).toBe('p(a b) q(c)')
    expect(findTaskInTree(renamed, 'b')!.title).toBe('New')
    expect(renamed[1]).toBe(tree[1])
    expect(outline(replaceTaskInTaskTree(tree, 'b', make('b', {parentId: 'q'})))).toBe(
      'p(a) q(b c)',
    )
    expect(outline(replaceTaskInTaskTree(tree, 'p', make('p')))).toBe('p q(c)')
    expect(replaceTaskInTaskTree(tree, 'x', make('x'))).toEqual(tree)
  })

  test('an attached subtask moves to the end of its new parent', () => {
    const moved = attachSubtaskToTaskTree(tree, 'p', make(' c ', {subtasks: []}))
    expect(outline(moved)).toBe('p(a b c) q')
    expect(attachSubtaskToTaskTree(tree, 'x', make('c'))).toEqual(tree)
    expect(attachSubtaskToTaskTree(tree, 'c', make('c'))).toEqual(tree)
  })
})
