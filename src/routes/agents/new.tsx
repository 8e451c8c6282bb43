export {NewAgentRoute as default} from '@/agents/NewAgentRoute'
