import type {Task, TaskRun} from '@/data/types'
import * as screen from './screenState'

const task: Task = {id: 't', title: 'Milk'}
const run = {id: 'r', taskId: 't'} as TaskRun

/** What stands open over the list. */
const opened = ({
  panel,
  editor,
  aiSearchQuery,
  help,
  run: shown,
  agents,
}: screen.TasksScreenState) =>
  [
    panel,
    editor && 'editor',
    aiSearchQuery !== null && 'AI search',
    help && 'help',
    shown && 'run',
    agents && 'agents',
  ].filter(Boolean)

test.each([
  ['filters close the search', [screen.openSearch, screen.openFilters], ['filters']],
  ['sorting closes the search', [screen.openSearch, screen.openSort], ['sort']],
  ['the editor closes the search', [screen.openSearch, screen.openEditor(task)], ['editor']],
  ['the editor closes the filters', [screen.openFilters, screen.openEditor(null)], ['editor']],
  [
    'AI search takes the place of the search',
    [screen.openSearch, screen.openAiSearch],
    ['AI search'],
  ],
  ['help closes the sorting', [screen.openSort, screen.openHelp(task)], ['help']],
  ['a run closes the editor only', [screen.openEditor(task), screen.openRun(task, run)], ['run']],
  ['agents close nothing', [screen.openSearch, screen.openAgents()], ['search', 'agents']],
  [
    'a panel that closes late leaves the next one open',
    [screen.openSearch, screen.openFilters, screen.closePanel('search')],
    ['filters'],
  ],
])('%s', (_what, steps, expected) => {
  const state = steps.reduce((now, step) => step(now), screen.initialTasksScreenState)
  expect(opened(state)).toEqual(expected)
})

const after = (...steps: ((state: screen.TasksScreenState) => screen.TasksScreenState)[]) =>
  steps.reduce((state, step) => step(state), screen.initialTasksScreenState)

test('filters count once they are applied, and what was only drafted is forgotten', () => {
  const high = screen.draftFilters({priorities: ['high']})
  const dropped = after(screen.openFilters, high, screen.closePanel('filters'))
  expect(screen.countFilters(dropped.filters)).toBe(0)
  expect(screen.openFilters(dropped).draftFilters.priorities).toEqual([])
  expect(after(screen.openFilters, high, screen.applyFilters).filters.priorities).toEqual(['high'])
})

test('the text outlives the panel unless it is cleared, and goes along into the AI search', () => {
  const typed = after(screen.openSearch, screen.typeSearch('milk '), screen.openFilters)
  expect(typed.searchText).toBe('milk ')
  expect(screen.openAiSearch(typed).aiSearchQuery).toBe('milk ')
  expect(after(screen.openSearch, screen.typeSearch('milk'), screen.clearSearch)).toMatchObject({
    searchText: '',
    panel: null,
  })
})

test('what is made on the "today" tab is for the day on which the tab was opened', () => {
  const evening = new Date(2025, 2, 10, 23, 50)
  const today = after(screen.selectTab('today', evening))
  expect(today.newTaskDate).toEqual(new Date(2025, 2, 10))
  expect(screen.selectTab('upcoming', evening)(today).newTaskDate).toBeNull()
})
