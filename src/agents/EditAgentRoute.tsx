import {useLocalSearchParams} from 'expo-router'
import {firstRouteParam} from '@/platform/routeParameter'
import {AgentFormScreen} from './AgentFormScreen'

export function EditAgentRoute() {
  const {agentId} = useLocalSearchParams()
  return <AgentFormScreen agentId={firstRouteParam(agentId)} />
}
