import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const AIScreen = () => <UnbuiltScreen />
