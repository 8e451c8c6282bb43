export {NewAgentRoute as default} from '@/shell/screens'
