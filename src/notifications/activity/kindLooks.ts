/*
 * Gives each activity kind its icon and a matching pair of color names. The `Record` type requires
 * an entry for every kind, so adding a kind without one fails type checking.
 */
import Calendar from 'lucide-react-native/icons/calendar'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import Route from 'lucide-react-native/icons/route'
import type {KindLook} from '../hub/KindWell'
import type {ActivityKind} from './entries'

export const kindLooks: Record<ActivityKind, KindLook> = {
  task: {icon: CircleCheck, tone: 'green', well: 'greenSoft'},
  event: {icon: Calendar, tone: 'blue', well: 'blueSoft'},
  note: {icon: FileText, tone: 'amber', well: 'amberSoft'},
  phase: {icon: Route, tone: 'violet', well: 'violetSoft'},
}
