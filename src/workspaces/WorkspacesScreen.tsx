import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const WorkspacesScreen = () => <UnbuiltScreen />
