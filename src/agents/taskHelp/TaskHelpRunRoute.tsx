import {type Href, Redirect, useLocalSearchParams} from 'expo-router'
import {firstRouteParam} from '@/platform/routeParameter'

export function TaskHelpRunRoute() {
  const parameters = useLocalSearchParams()
  const taskId = firstRouteParam(parameters.taskId)?.trim()
  const runId = firstRouteParam(parameters.runId)?.trim()
  const target =
    taskId && runId
      ? `/tasks?openHelpTaskId=${encodeURIComponent(taskId)}&openHelpRunId=${encodeURIComponent(runId)}`
      : '/tasks'
  return <Redirect href={target as Href} />
}
