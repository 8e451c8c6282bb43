export {AgentsScreen as default} from '@/shell/screens'
