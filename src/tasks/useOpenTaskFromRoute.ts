import {useEffect, useRef} from 'react'
import type {TaskRun} from '@/data/model/aiTypes'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task} from '@/data/types'
import {showAlertIfUnavailable} from '@/data/useOpenRecordFromRoute'
import {firstRouteParam} from '@/platform/routeParameter'
import {useLatestCallback} from '@/ui/useLatestCallback'

const TASKS_ROUTE_PARAMS = [
  'openTaskId',
  'openTaskRunId',
  'openHelpTaskId',
  'openHelpRunId',
  'agentsSheet',
  'agentHighlight',
] as const
type ParamName = (typeof TASKS_ROUTE_PARAMS)[number]

export interface TasksRoute {
  /** Params of the URL; one that is repeated has an array as its value. */
  params: {readonly [Name in ParamName]?: string | string[]}
  /** Removes the params from the URL. */
  clear: (names: ParamName[]) => void
}

interface RouteRecords {
  isLoading: boolean
  tasks: readonly Task[]
  taskRunsById: Readonly<Record<string, TaskRun>>
  /** Fetches a task and adds it to the store. */
  refreshTask: (taskId: string) => Promise<unknown>
  hydrateTaskRun: (runId: string) => Promise<unknown>
}

interface RouteActions {
  openTask: (task: Task) => void
  openHelp: (task: Task, runId: string) => void
  openRun: (task: Task, run: TaskRun) => void
  openAgents: (highlightedId: string | null) => void
}

interface RouteRequest {
  /** The URL params of this request. The first one identifies it. */
  names: [ParamName, ...ParamName[]]
  /** The value in the URL; undefined if this request isn't in the URL. */
  value: string | undefined
  /** Returns false while records are missing. Calls `giveUp` if they no longer exist. */
  open: (giveUp: () => void) => boolean
}

/**
 * Opens the record named in the URL, for example after a tap on a notification. Records that are
 * missing on the device are fetched first.
 */
export function useOpenTaskFromRoute(
  {params, clear}: TasksRoute,
  {isLoading, tasks, taskRunsById, refreshTask, hydrateTaskRun}: RouteRecords,
  actions: RouteActions,
) {
  const valueOf = (name: ParamName) => firstRouteParam(params[name]) || undefined
  const taskId = valueOf('openTaskId')
  const helpTaskId = valueOf('openHelpTaskId')
  const helpRunId = valueOf('openHelpRunId')
  const taskRunId = valueOf('openTaskRunId')
  const agents = valueOf('agentsSheet') === '1' ? '1' : undefined

  const requestedIds = useRef(new Set<string>())
  const fetchOnce = (id: string, read: (id: string) => Promise<unknown>, giveUp: () => void) => {
    if (requestedIds.current.has(id)) return
    requestedIds.current.add(id)
    read(id).catch((error: unknown) => {
      // Fetch again when the records change.
      requestedIds.current.delete(id)
      if (showAlertIfUnavailable(error)) giveUp()
    })
  }
  const openWith = (id: string, open: (task: Task) => void, giveUp: () => void) => {
    const task = findTaskInTree(tasks, id)
    if (task) open(task)
    else fetchOnce(id, refreshTask, giveUp)
    return task !== undefined
  }
  const openRun = (id: string, giveUp: () => void) => {
    const run = taskRunsById[id]
    if (run) return openWith(run.taskId, task => actions.openRun(task, run), giveUp)
    fetchOnce(id, hydrateTaskRun, giveUp)
    return false
  }
  const openAgents = () => {
    actions.openAgents(valueOf('agentHighlight') ?? null)
    return true
  }

  const handledValues = useRef<Partial<Record<ParamName, string>>>({})
  const finish = useLatestCallback((names: RouteRequest['names'], value: string) => {
    // The URL may have changed meanwhile.
    if (valueOf(names[0]) !== value) return
    handledValues.current[names[0]] = value
    clear(names)
  })
  const follow = useLatestCallback(() => {
    const routeRequests: RouteRequest[] = [
      {names: ['agentsSheet', 'agentHighlight'], value: agents, open: openAgents},
      {
        names: ['openTaskId'],
        value: taskId,
        open: giveUp => openWith(taskId!, actions.openTask, giveUp),
      },
      {
        names: ['openHelpRunId', 'openHelpTaskId'],
        value: helpTaskId && helpRunId,
        open: giveUp => openWith(helpTaskId!, task => actions.openHelp(task, helpRunId!), giveUp),
      },
      {names: ['openTaskRunId'], value: taskRunId, open: giveUp => openRun(taskRunId!, giveUp)},
    ]
    for (const {names, value, open} of routeRequests) {
      // Params that were just cleared are still in the URL until the next render.
      if (value === handledValues.current[names[0]]) continue
      handledValues.current[names[0]] = undefined
      if (value && open(() => finish(names, value))) finish(names, value)
    }
  })
  useEffect(() => {
    if (!isLoading) follow()
  }, [agents, taskId, helpTaskId, helpRunId, taskRunId, isLoading, tasks, taskRunsById, follow])
}
