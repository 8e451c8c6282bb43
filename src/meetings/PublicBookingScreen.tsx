import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const PublicBookingScreen = () => <UnbuiltScreen />
