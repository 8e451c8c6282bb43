import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const TasksScreen = () => <UnbuiltScreen />
