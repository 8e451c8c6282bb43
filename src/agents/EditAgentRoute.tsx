import {useLocalSearchParams} from 'expo-router'
import {firstValue} from '@/platform/routeParameter'
import {AgentFormScreen} from './AgentFormScreen'

export function EditAgentRoute() {
  const {agentId} = useLocalSearchParams()
  return <AgentFormScreen agentId={firstValue(agentId)} />
}
