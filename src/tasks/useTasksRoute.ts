import {useEffect, useRef} from 'react'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task, TaskRun} from '@/data/types'
import {firstValue} from '@/platform/routeParameter'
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
  /** As the address has them: one given several times is a list. */
  params: {readonly [Name in ParamName]?: string | string[]}
  /** Takes them out of the address. */
  clear: (names: ParamName[]) => void
}

interface RouteRecords {
  isLoading: boolean
  tasks: readonly Task[]
  taskRunsById: Readonly<Record<string, TaskRun>>
  /** What these read stands among the records afterwards. */
  refreshTask: (taskId: string) => Promise<unknown>
  hydrateTaskRun: (runId: string) => Promise<unknown>
}

interface RouteActions {
  openTask: (task: Task) => void
  openHelp: (task: Task, runId: string) => void
  openRun: (task: Task, run: TaskRun) => void
  openAgents: (highlightedId: string | null) => void
}

interface Wish {
  /** The first one tells the wish from others. */
  names: [ParamName, ...ParamName[]]
  /** What the address asks for, if anything. */
  wanted: string | undefined
  /** False while its records aren't there. */
  open: () => boolean
}

/**
 * Opens what a notification or another screen asks for in the address, each time that it does. Records
 * that the device lacks are read first.
 */
export function useTasksRoute(
  {params, clear}: TasksRoute,
  {isLoading, tasks, taskRunsById, refreshTask, hydrateTaskRun}: RouteRecords,
  actions: RouteActions,
) {
  const valueOf = (name: ParamName) => firstValue(params[name]) || undefined
  const taskId = valueOf('openTaskId')
  const helpTaskId = valueOf('openHelpTaskId')
  const helpRunId = valueOf('openHelpRunId')
  const taskRunId = valueOf('openTaskRunId')
  const agents = valueOf('agentsSheet') === '1' ? '1' : undefined

  const asked = useRef(new Set<string>())
  const ask = (id: string, read: (id: string) => Promise<unknown>) => {
    if (asked.current.has(id)) return
    asked.current.add(id)
    // What can't be read is asked for again when the records change.
    read(id).catch(() => asked.current.delete(id))
  }
  const openWith = (id: string, open: (task: Task) => void) => {
    const task = findTaskInTree(tasks, id)
    if (task) open(task)
    else ask(id, refreshTask)
    return task !== undefined
  }
  const openRun = (id: string) => {
    const run = taskRunsById[id]
    if (run) return openWith(run.taskId, task => actions.openRun(task, run))
    ask(id, hydrateTaskRun)
    return false
  }
  const openAgents = () => {
    actions.openAgents(valueOf('agentHighlight') ?? null)
    return true
  }

  const followed = useRef<Partial<Record<ParamName, string>>>({})
  const follow = useLatestCallback(() => {
    const wishes: Wish[] = [
      {names: ['agentsSheet', 'agentHighlight'], wanted: agents, open: openAgents},
      {
        names: ['openTaskId'],
        wanted: taskId,
        open: () => openWith(taskId!, actions.openTask),
      },
      {
        names: ['openHelpRunId', 'openHelpTaskId'],
        wanted: helpTaskId && helpRunId,
        open: () => openWith(helpTaskId!, task => actions.openHelp(task, helpRunId!)),
      },
      {names: ['openTaskRunId'], wanted: taskRunId, open: () => openRun(taskRunId!)},
    ]
    for (const {names, wanted, open} of wishes) {
      // What was just taken out of the address can still be read for a moment.
      if (wanted === followed.current[names[0]]) continue
      followed.current[names[0]] = undefined
      if (!wanted || !open()) continue
      followed.current[names[0]] = wanted
      clear(names)
    }
  })
  useEffect(() => {
    if (!isLoading) follow()
  }, [agents, taskId, helpTaskId, helpRunId, taskRunId, isLoading, tasks, taskRunsById, follow])
}
