export {NotesScreen as default} from '@/shell/screens'
