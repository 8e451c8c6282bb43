export {WorkspacesScreen as default} from '@/shell/screens'
