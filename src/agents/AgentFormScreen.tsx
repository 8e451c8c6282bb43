import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

/** Without an id it makes a new agent. */
export const AgentFormScreen = (_properties: {agentId?: string}) => <UnbuiltScreen />
