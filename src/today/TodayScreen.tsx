import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const TodayScreen = () => <UnbuiltScreen />
