import CalendarDays from 'lucide-react-native/icons/calendar-days'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import FileText from 'lucide-react-native/icons/file-text'
import LayoutGrid from 'lucide-react-native/icons/layout-grid'
import Sun from 'lucide-react-native/icons/sun'
import type {ComponentType} from 'react'
import type {TranslationKey} from '@/i18n/i18n'
import {AIIconMini} from '@/ui/marks/AIIconMini'

export interface TabItem {
  column: number
  icon: ComponentType<{size?: number; color?: string}>
  label: TranslationKey
}

/** Number of columns. The middle one is empty, below the capture button. */
export const TAB_COLUMNS = 7

const tasks: TabItem = {column: 2, icon: CircleCheck, label: 'navigation.tasks'}

/** The tabs by route name. The agents route has no button and selects Tasks. */
export const TAB_ITEMS = {
  index: {column: 0, icon: Sun, label: 'navigation.today'},
  ai: {column: 1, icon: AIIconMini, label: 'navigation.ai'},
  tasks,
  agents: tasks,
  calendar: {column: 4, icon: CalendarDays, label: 'navigation.calendar'},
  notes: {column: 5, icon: FileText, label: 'navigation.notes'},
  workspaces: {column: 6, icon: LayoutGrid, label: 'navigation.projects'},
} satisfies Record<string, TabItem>

type TabName = keyof typeof TAB_ITEMS

/** The tab bar's cells from left to right. */
export const TAB_GRID_ORDER = [
  'index',
  'ai',
  'tasks',
  'spacer',
  'calendar',
  'notes',
  'workspaces',
] as const satisfies readonly (TabName | 'spacer')[]

const isTabName = (name: string | undefined): name is TabName =>
  name !== undefined && Object.hasOwn(TAB_ITEMS, name)

export const getTabColumn = (routeName: string | undefined) =>
  isTabName(routeName) ? TAB_ITEMS[routeName].column : 0
