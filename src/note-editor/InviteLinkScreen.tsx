import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const InviteLinkScreen = () => <UnbuiltScreen />
