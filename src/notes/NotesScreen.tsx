import {UnbuiltScreen} from '@/ui/UnbuiltScreen'

export const NotesScreen = () => <UnbuiltScreen />
