import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const CalendarScreen = () => <UnbuiltScreen />
