import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import FolderKanban from 'lucide-react-native/icons/folder-kanban'
import type {KindLook} from '../hub/KindWell'
import type {TrashKind} from './api'

export const kindLooks: Record<TrashKind, KindLook> = {
  task: {icon: CircleCheck, tone: 'green', well: 'greenSoft'},
  event: {icon: Calendar, tone: 'blue', well: 'blueSoft'},
  note: {icon: FileText, tone: 'amber', well: 'amberSoft'},
  workspace: {icon: FolderKanban, tone: 'violet', well: 'violetSoft'},
}
