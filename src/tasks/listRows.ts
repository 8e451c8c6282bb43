import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import type {Task} from '@/data/types'
import {TASK_GROUP_LIMITS, type TaskGroupId, type TaskTab} from './constants'
import type {TaskGroup} from './listLogic'

export type ListRow =
  | {
      kind: 'header'
      key: string
      groupId: TaskGroupId
      /** Includes the tasks hidden behind “Show more”. */
      count: number
      isFirst: boolean
      isOpen: boolean
      /** True only for the completed group. */
      canFold: boolean
    }
  | {kind: 'task'; key: string; task: Task}
  | {kind: 'more'; key: string; groupId: TaskGroupId; hiddenCount: number}

/** Returns the same row object for the same task, so that the list doesn't rerender it. */
const taskRow = memoizeByRecord((task: Task): ListRow => ({
  kind: 'task',
  key: `task:${task.id}`,
  task,
}))

/** On the completed tab, the group is always expanded. */
export const isCompletedGroupCollapsed = (
  currentTab: TaskTab,
  collapsedGroupIds: ReadonlySet<TaskGroupId>,
): boolean => currentTab !== 'completed' && collapsedGroupIds.has('completed')

interface RowOptions {
  expandedGroupIds: ReadonlySet<TaskGroupId>
  isCompletedOpen: boolean
  /** Stays true until the collapse animation has ended. */
  areCompletedShown: boolean
}

/** Builds the list's rows: group headers, tasks and “Show more” buttons. */
export function buildListRows(
  groups: readonly TaskGroup[],
  {expandedGroupIds, isCompletedOpen, areCompletedShown}: RowOptions,
): ListRow[] {
  return groups.flatMap(({id, tasks, count = tasks.length}, index) => {
    const canFold = id === 'completed'
    const limit = expandedGroupIds.has(id) ? undefined : TASK_GROUP_LIMITS[id]
    const shown = canFold && !areCompletedShown ? [] : tasks.slice(0, limit)
    const rows: ListRow[] = [
      {
        kind: 'header',
        key: `header:${id}`,
        groupId: id,
        count,
        isFirst: index === 0,
        isOpen: !canFold || isCompletedOpen,
        canFold,
      },
      ...shown.map(taskRow),
    ]
    const hiddenCount = limit === undefined ? 0 : count - shown.length
    if (hiddenCount > 0) rows.push({kind: 'more', key: `more:${id}`, groupId: id, hiddenCount})
    return rows
  })
}
