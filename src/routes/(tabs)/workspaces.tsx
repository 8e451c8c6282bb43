export {WorkspacesScreen as default} from '@/workspaces/WorkspacesScreen'
