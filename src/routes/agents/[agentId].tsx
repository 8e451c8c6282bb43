export {EditAgentRoute as default} from '@/shell/screens'
