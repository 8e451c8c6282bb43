import type {TaskPriority} from '@/data/types'

/** The task priorities in the order in which the editor offers them. */
export const EDITOR_PRIORITIES: readonly {value: TaskPriority; color: string}[] = [
  {value: 'urgent', color: '#e74c3c'},
  {value: 'high', color: '#ff6b6b'},
  {value: 'medium', color: '#f39c12'},
  {value: 'low', color: '#95a5a6'},
  {value: 'none', color: '#C8BCAA'},
]

/** Unknown values count as no priority. */
export const getEditorPriority = (priority: TaskPriority) =>
  EDITOR_PRIORITIES.find(({value}) => value === priority) ?? EDITOR_PRIORITIES.at(-1)!
