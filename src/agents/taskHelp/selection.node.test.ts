import type {ProposedSubtask} from './run'
import {
  pruneTaskHelpSubtaskSelection,
  resolveTaskHelpDependencyLabels,
  toggleTaskHelpSubtaskSelection,
} from './selection'

const subtask = (id: string, ...dependsOn: string[]): ProposedSubtask => ({
  id,
  title: `Do ${id}`,
  description: null,
  dependsOn,
  order: null,
  selectedByDefault: true,
})

const chain = [subtask('A'), subtask('B', 'A', 'B', 'elsewhere'), subtask('C', 'B')]

test.each([
  ['also selects its dependencies', [], 'C', ['A', 'B', 'C']],
  ['also deselects its dependents', ['A', 'B', 'C'], 'A', []],
  ['keeps its dependencies selected', ['A', 'B', 'C'], 'B', ['A']],
  ['removes subtasks that are no longer proposed', ['A', 'X'], 'X', ['A']],
])('a tap %s', (_situation, selected, tapped, next) => {
  expect(toggleTaskHelpSubtaskSelection(selected, tapped, chain)).toEqual(next)
})

test('subtasks with circular dependencies are selected and deselected together', () => {
  const circle = [subtask('A', 'B'), subtask('B', 'A')]
  expect(toggleTaskHelpSubtaskSelection([], 'A', circle)).toEqual(['A', 'B'])
  expect(toggleTaskHelpSubtaskSelection(['A', 'B'], 'B', circle)).toEqual([])
})

test.each([
  [['B', 'C'], []],
  [['A', 'C'], ['A']],
  [
    ['C', 'B', 'A'],
    ['A', 'B', 'C'],
  ],
])('of %j, only subtasks whose dependencies are selected remain', (selected, kept) => {
  expect(pruneTaskHelpSubtaskSelection(selected, chain)).toEqual(kept)
})

test('unknown dependencies share one label, at the position of the first', () => {
  const steps = [{id: 's1', title: ' Outline '}]
  const label = (ids: string[], unknown = 'another step') =>
    resolveTaskHelpDependencyLabels(ids, steps, unknown)
  expect(label(['s1', 's1', 'x', 'y'])).toEqual(['Outline', 'another step'])
  expect(label(['x', 's1', 'y'])).toEqual(['another step', 'Outline'])
  expect(label(['s1', 'x'], ' ')).toEqual(['Outline'])
})
