import {useEffect, useRef} from 'react'
import {findTaskInTree} from '@/data/model/taskTree'
import type {Task, TaskRun} from '@/data/types'
import {useLatestCallback} from '@/ui/useLatestCallback'

export const TASKS_ROUTE_PARAMS = [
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
  tasks: readonly Task[]
  taskRunsById: Readonly<Record<string, TaskRun>>
  hydrateTaskRun: (runId: string) => Promise<TaskRun | null>
}

interface RouteActions {
  openTask: (task: Task) => void
  openHelp: (task: Task, runId: string) => void
  openRun: (task: Task, run: TaskRun) => void
  openAgents: (highlightedId: string | null) => void
}

const firstOf = (value: string | string[] | undefined) =>
  (Array.isArray(value) ? value[0] : value) || null

/**
 * Opens what a notification or another screen asks for in the address, as soon as the records are on
 * the device. Each id is followed once, because one that was just taken out can still be read.
 */
export function useTasksRoute(
  {params, clear}: TasksRoute,
  {tasks, taskRunsById, hydrateTaskRun}: RouteRecords,
  actions: RouteActions,
) {
  const handled = useRef({taskId: '', helpRunId: '', taskRunId: '', agents: false})
  const take = useLatestCallback(clear)
  const openTask = useLatestCallback(actions.openTask)
  const openHelp = useLatestCallback(actions.openHelp)
  const openRun = useLatestCallback(actions.openRun)
  const openAgents = useLatestCallback(actions.openAgents)

  const isAgentsSheetWanted = firstOf(params.agentsSheet) === '1'
  const agentHighlight = firstOf(params.agentHighlight)
  useEffect(() => {
    if (isAgentsSheetWanted && !handled.current.agents) {
      openAgents(agentHighlight)
      take(['agentsSheet', 'agentHighlight'])
    }
    handled.current.agents = isAgentsSheetWanted
  }, [isAgentsSheetWanted, agentHighlight, openAgents, take])

  const taskId = firstOf(params.openTaskId)
  useEffect(() => {
    if (!taskId || taskId === handled.current.taskId) return
    const task = tasks.find(({id}) => id === taskId)
    if (!task) return
    handled.current.taskId = taskId
    openTask(task)
    take(['openTaskId'])
  }, [taskId, tasks, openTask, take])

  const helpTaskId = firstOf(params.openHelpTaskId)
  const helpRunId = firstOf(params.openHelpRunId)
  useEffect(() => {
    if (!helpTaskId || !helpRunId || helpRunId === handled.current.helpRunId) return
    const task = tasks.find(({id}) => id === helpTaskId)
    if (!task) return
    handled.current.helpRunId = helpRunId
    openHelp(task, helpRunId)
    take(['openHelpTaskId', 'openHelpRunId'])
  }, [helpTaskId, helpRunId, tasks, openHelp, take])

  const taskRunId = firstOf(params.openTaskRunId)
  useEffect(() => {
    if (!taskRunId || taskRunId === handled.current.taskRunId) return
    let isWanted = true
    const follow = (run: TaskRun | null | undefined) => {
      const task = run && findTaskInTree(tasks, run.taskId)
      if (!isWanted || !task) return
      handled.current.taskRunId = taskRunId
      openRun(task, run)
      take(['openTaskRunId'])
    }
    const held = taskRunsById[taskRunId]
    // A run that can't be read is asked for again when the records change.
    if (held) follow(held)
    else hydrateTaskRun(taskRunId).then(follow, () => {})
    return () => {
      isWanted = false
    }
  }, [taskRunId, tasks, taskRunsById, hydrateTaskRun, openRun, take])
}
