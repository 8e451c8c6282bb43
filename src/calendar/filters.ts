import type {CalendarItem} from '@/data/calendar/items'
import {memoizeByRecord} from '@/data/model/memoizeByRecord'
import {EventType} from '@/data/types'
import {isSameDay, isSameMonth, startOfDay, startOfWeek} from '@/i18n/dates'

/** Filters and search of the calendar. */

export const ITEM_TYPE_FILTERS = ['event', 'call', 'task', 'deadline'] as const
type ItemTypeFilter = (typeof ITEM_TYPE_FILTERS)[number]

type CalendarPeriod = 'all' | 'today' | 'week' | 'month'

/** ID in `workspaceIds` that selects items without a project. */
export const NO_WORKSPACE = 'none'

export interface CalendarFilters {
  period: CalendarPeriod
  /** Empty for all projects. */
  workspaceIds: readonly string[]
  itemTypes: readonly ItemTypeFilter[]
  showCompleted: boolean
}

export const getDefaultCalendarFilters = (): CalendarFilters => ({
  period: 'all',
  workspaceIds: [],
  itemTypes: [...ITEM_TYPE_FILTERS],
  showCompleted: false,
})

export const getActiveFilterCount = ({
  period,
  workspaceIds,
  itemTypes,
  showCompleted,
}: CalendarFilters): number =>
  [
    period !== 'all',
    workspaceIds.length > 0,
    ITEM_TYPE_FILTERS.some(type => !itemTypes.includes(type)),
    showCompleted,
  ].filter(Boolean).length

/** Returns the item's type in the filter: "call" for calls, otherwise its kind. */
export const getCalendarItemFilterType = (item: CalendarItem): ItemTypeFilter =>
  item.source === 'event' && item.raw.type === EventType.Call ? 'call' : item.kind

/**
 * Returns the items that match the filters. "today" means the device's date, not the selected day.
 */
export function filterCalendarItems(
  items: readonly CalendarItem[],
  filters: CalendarFilters,
  selectedDate: Date,
): CalendarItem[] {
  const {workspaceIds, itemTypes, showCompleted} = filters
  const isInPeriod = getPeriodRule(filters.period, selectedDate)
  return items.filter(
    item =>
      (showCompleted || !item.completed) &&
      itemTypes.includes(getCalendarItemFilterType(item)) &&
      (workspaceIds.length === 0 || workspaceIds.includes(item.workspaceId || NO_WORKSPACE)) &&
      isInPeriod(item.date),
  )
}

function getPeriodRule(period: CalendarPeriod, selectedDate: Date): (date: Date) => boolean {
  if (period === 'today') {
    const today = startOfDay(new Date())
    return date => isSameDay(date, today)
  }
  if (period === 'week') {
    const monday = startOfWeek(selectedDate)
    return date => isSameDay(startOfWeek(date), monday)
  }
  return period === 'month' ? date => isSameMonth(date, selectedDate) : () => true
}

const joinSearchText = (values: readonly unknown[]) =>
  values.filter(Boolean).join(' ').toLocaleLowerCase()

const getSearchText = memoizeByRecord((item: CalendarItem): string => {
  const shared = [item.title, item.description]
  if (item.source !== 'event') return joinSearchText([...shared, item.workspace?.name])
  const {attendees, source, externalSource} = item.raw
  const importedFrom = item.externalSource ?? externalSource
  return joinSearchText([
    ...shared,
    item.location,
    item.workspace?.name,
    attendees?.join(' '),
    source,
    importedFrom?.label,
    importedFrom?.provider,
    importedFrom?.accountEmail,
    importedFrom?.externalCalendarId,
  ])
})

export function calendarItemMatchesSearch(item: CalendarItem, query: string): boolean {
  const searchText = query.trim().toLocaleLowerCase()
  return searchText === '' || getSearchText(item).includes(searchText)
}
