import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import FolderKanban from 'lucide-react-native/icons/folder-kanban'
import Route from 'lucide-react-native/icons/route'
import type {RecordKindStyle} from './RecordKindIcon'

/** The same picture and colour wherever a record was changed or deleted. */
export const recordKindStyles = {
  task: {icon: CircleCheck, tone: 'green', well: 'greenSoft'},
  event: {icon: Calendar, tone: 'blue', well: 'blueSoft'},
  note: {icon: FileText, tone: 'amber', well: 'amberSoft'},
  /** What was done about a project. */
  phase: {icon: Route, tone: 'violet', well: 'violetSoft'},
  /** A project itself. */
  workspace: {icon: FolderKanban, tone: 'violet', well: 'violetSoft'},
} satisfies Record<string, RecordKindStyle>
