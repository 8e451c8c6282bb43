import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const ActivityScreen = () => <UnbuiltScreen />
