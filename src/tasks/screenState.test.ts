import type {TaskRun} from '@/data/model/aiTypes'
import type {Task} from '@/data/types'
import {createListToolActions} from '@/ui/listTools/listTools'
import {DEFAULT_TASK_LIST_FILTERS} from './constants'
import * as steps from './screenState'

const task: Task = {id: 't', title: 'Milk'}
const run = {id: 'r', taskId: 't'} as TaskRun

function openScreen() {
  let state = steps.initialTasksScreenState
  const change = (step: (last: steps.TasksScreenState) => steps.TasksScreenState) => {
    state = step(state)
  }
  return {get: () => state, change, ...createListToolActions(change, DEFAULT_TASK_LIST_FILTERS)}
}
type Screen = ReturnType<typeof openScreen>

const after = (act: (screen: Screen) => void) => {
  const screen = openScreen()
  act(screen)
  return screen.get()
}

/** Returns the names of the open panels and sheets. */
const opened = (state: steps.TasksScreenState) =>
  [
    state.panel,
    state.editor && 'editor',
    state.aiSearchQuery !== null && 'AI search',
    state.help && 'help',
    state.run && 'run',
    state.agents && 'agents',
  ].filter(Boolean)

test.each<[string, (screen: Screen) => unknown[], string[]]>([
  ['filters close the search', on => [on.openSearch(), on.openFilters()], ['filters']],
  ['sorting closes the search', on => [on.openSearch(), on.openSort()], ['sort']],
  [
    'the editor closes the search',
    on => [on.openSearch(), on.change(steps.openEditor(task))],
    ['editor'],
  ],
  [
    'the editor closes the filters',
    on => [on.openFilters(), on.change(steps.openEditor(null))],
    ['editor'],
  ],
  ['AI search replaces the search', on => [on.openSearch(), on.openAiSearch()], ['AI search']],
  ['help closes the sorting', on => [on.openSort(), on.change(steps.openHelp(task))], ['help']],
  [
    'a run closes the editor only',
    on => [on.change(steps.openEditor(task)), on.change(steps.openRun(task, run))],
    ['run'],
  ],
  [
    'agents close nothing',
    on => [on.openSearch(), on.change(steps.openAgents())],
    ['search', 'agents'],
  ],
  [
    'closing a panel that was already replaced keeps the new one open',
    on => [on.openSearch(), on.openFilters(), on.closeSearch()],
    ['filters'],
  ],
])('%s', (_what, act, expected) => {
  expect(opened(after(act))).toEqual(expected)
})

test('draft filters take effect when applied and are discarded when the sheet closes', () => {
  const screen = openScreen()
  screen.openFilters()
  screen.draftFilters({priorities: ['high']})
  screen.closeFilters()
  expect(steps.countFilters(screen.get().filters)).toBe(0)
  screen.openFilters()
  expect(screen.get().draftFilters.priorities).toEqual([])
  screen.draftFilters({priorities: ['high']})
  screen.applyFilters()
  expect(screen.get().filters.priorities).toEqual(['high'])
})

test('the search text stays when the panel closes, is passed to the AI search and can be cleared', () => {
  const screen = openScreen()
  screen.openSearch()
  screen.typeSearch('milk ')
  screen.openFilters()
  expect(screen.get().searchText).toBe('milk ')
  screen.openAiSearch()
  expect(screen.get().aiSearchQuery).toBe('milk ')
  screen.openSearch()
  screen.clearSearch()
  expect(screen.get()).toMatchObject({searchText: '', panel: null})
})
