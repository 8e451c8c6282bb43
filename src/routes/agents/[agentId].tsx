export {EditAgentRoute as default} from '@/agents/EditAgentRoute'
