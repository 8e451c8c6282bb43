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
  /** False while its records aren't there. Once they are known to be gone, it gives the wish up. */
  open: (giveUp: () => void) => boolean
}

/**
 * Opens what a notification or another screen asks for in the address, each time that it does. Records
 * that the device lacks are read first.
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

  const asked = useRef(new Set<string>())
  const ask = (id: string, read: (id: string) => Promise<unknown>, giveUp: () => void) => {
    if (asked.current.has(id)) return
    asked.current.add(id)
    read(id).catch((error: unknown) => {
      // What can't be read is asked for again when the records change.
      asked.current.delete(id)
      if (showAlertIfUnavailable(error)) giveUp()
    })
  }
  const openWith = (id: string, open: (task: Task) => void, giveUp: () => void) => {
    const task = findTaskInTree(tasks, id)
    if (task) open(task)
    else ask(id, refreshTask, giveUp)
    return task !== undefined
  }
  const openRun = (id: string, giveUp: () => void) => {
    const run = taskRunsById[id]
    if (run) return openWith(run.taskId, task => actions.openRun(task, run), giveUp)
    ask(id, hydrateTaskRun, giveUp)
    return false
  }
  const openAgents = () => {
    actions.openAgents(valueOf('agentHighlight') ?? null)
    return true
  }

  const followed = useRef<Partial<Record<ParamName, string>>>({})
  const finish = useLatestCallback((names: Wish['names'], wanted: string) => {
    // The address may lead somewhere else by now.
    if (valueOf(names[0]) !== wanted) return
    followed.current[names[0]] = wanted
    clear(names)
  })
  const follow = useLatestCallback(() => {
    const wishes: Wish[] = [
      {names: ['agentsSheet', 'agentHighlight'], wanted: agents, open: openAgents},
      {
        names: ['openTaskId'],
        wanted: taskId,
        open: giveUp => openWith(taskId!, actions.openTask, giveUp),
      },
      {
        names: ['openHelpRunId', 'openHelpTaskId'],
        wanted: helpTaskId && helpRunId,
        open: giveUp => openWith(helpTaskId!, task => actions.openHelp(task, helpRunId!), giveUp),
      },
      {names: ['openTaskRunId'], wanted: taskRunId, open: giveUp => openRun(taskRunId!, giveUp)},
    ]
    for (const {names, wanted, open} of wishes) {
      // What was just taken out of the address can still be read for a moment.
      if (wanted === followed.current[names[0]]) continue
      followed.current[names[0]] = undefined
      if (wanted && open(() => finish(names, wanted))) finish(names, wanted)
    }
  })
  useEffect(() => {
    if (!isLoading) follow()
  }, [agents, taskId, helpTaskId, helpRunId, taskRunId, isLoading, tasks, taskRunsById, follow])
}
