import {AgentFormScreen} from './AgentFormScreen'

export const NewAgentRoute = () => <AgentFormScreen />
