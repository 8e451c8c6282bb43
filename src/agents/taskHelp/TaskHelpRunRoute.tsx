import {type Href, Redirect, useLocalSearchParams} from 'expo-router'
import {firstValue} from '@/platform/routeParameter'

export function TaskHelpRunRoute() {
  const parameters = useLocalSearchParams()
  const taskId = firstValue(parameters.taskId)?.trim()
  const runId = firstValue(parameters.runId)?.trim()
  const target =
    taskId && runId
      ? `/tasks?openHelpTaskId=${encodeURIComponent(taskId)}&openHelpRunId=${encodeURIComponent(runId)}`
      : '/tasks'
  return <Redirect href={target as Href} />
}
