import type {LucideIcon} from 'lucide-react-native'
import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import FolderKanban from 'lucide-react-native/icons/folder-kanban'
import Route from 'lucide-react-native/icons/route'
import type {ThemePalette} from '@/ui/theme/palettes'

interface RecordKindStyle {
  icon: LucideIcon
  tone: keyof ThemePalette
  well: keyof ThemePalette
}

/** Icons and colours of record kinds, shared by the activity feed and the trash. */
export const recordKindStyles = {
  task: {icon: CircleCheck, tone: 'green', well: 'greenSoft'},
  event: {icon: Calendar, tone: 'blue', well: 'blueSoft'},
  note: {icon: FileText, tone: 'amber', well: 'amberSoft'},
  /** Activity in a project. */
  phase: {icon: Route, tone: 'violet', well: 'violetSoft'},
  /** A deleted project. */
  workspace: {icon: FolderKanban, tone: 'violet', well: 'violetSoft'},
} satisfies Record<string, RecordKindStyle>
