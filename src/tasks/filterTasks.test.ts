/*
 * Runs `filterTasks` over one fixed list of tasks and compares the IDs that remain, so both the
 * selection and the order are checked. The tab stays “all” and `now` is fixed; a table row varies
 * only the search text and the filters.
 */
import type {Task, Workspace} from '@/data/types'
import {DEFAULT_TASK_LIST_FILTERS, type TaskListFilters} from './constants'
import {filterTasks, indexWorkspacesById} from './filterTasks'

const now = new Date('2025-03-10T12:00:00Z')
/**
 * One workspace is shared by its visibility alone, without members. The other has an empty member
 * list, which still counts as private.
 */
const shared: Workspace = {id: 'w1', name: 'Дача', visibility: 'Shared'}
const own: Workspace = {id: 'w2', name: 'Дом', visibility: 'Private', members: []}

/**
 * The task “high” refers to its workspace by ID only, while “done” embeds it, so the name search
 * has to work for both.
 */
const tasks: Task[] = [
  {id: 'urgent', title: 'Позвонить', priority: 'urgent', scheduledAt: '2025-03-10T08:00:00Z'},
  {
    id: 'high',
    title: 'Забор',
    priority: 'high',
    workspaceId: 'w1',
    deadline: '2025-03-08T08:00:00Z',
  },
  {id: 'plain', title: 'Полка', workspaceId: 'w2', subtasks: [{id: 's', title: 'Купить шурупы'}]},
  {id: 'done', title: 'Чек', completedAt: '2025-03-09T10:00:00Z', workspace: shared},
  {id: 'archived', title: 'Позвонить', archivedAt: '2025-03-01T10:00:00Z'},
]

/**
 * A row's filters are spread last, so they override the defaults and the remaining conditions let
 * everything pass.
 */
const listed = (searchText: string, filters: Partial<TaskListFilters> = {}) =>
  filterTasks(tasks, {
    tab: 'all',
    searchText,
    filters: {...DEFAULT_TASK_LIST_FILTERS, ...filters},
    workspacesById: indexWorkspacesById([shared, own], tasks),
    now,
  }).map(({id}) => id)

test.each<[string, string, Partial<TaskListFilters>, string[]]>([
  ['everything that is not archived', '  ', {}, ['urgent', 'high', 'plain', 'done']],
  ['a project’s tasks by its name', 'дАЧа ', {}, ['high', 'done']],
  ['a parent by its subtask', 'шуруп', {}, ['plain']],
  ['urgent is not high', '', {priorities: ['high']}, ['high']],
  ['no priority at all counts as none', '', {priorities: ['none']}, ['plain', 'done']],
  ['either of two due filters', '', {due: ['today', 'overdue']}, ['urgent', 'high']],
  [
    'open and completed together',
    '',
    {completion: ['active', 'completed']},
    ['urgent', 'high', 'plain', 'done'],
  ],
  ['completed', '', {completion: ['completed']}, ['done']],
  ['outside every project', '', {workspace: 'none'}, ['urgent']],
  ['shared projects', '', {sharedOnly: true}, ['high', 'done']],
])('%s', (_what, searchText, filters, expected) => {
  expect(listed(searchText, filters)).toEqual(expected)
})
