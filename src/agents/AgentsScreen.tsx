import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const AgentsScreen = () => <UnbuiltScreen />
