import {getDateKey} from '@/i18n/dates'
import {countDayItems, type UpcomingItemsByDay} from './upcomingDays'
import {
  buildTimelineRows,
  countItems,
  CURRENT_PREVIEW,
  type TimelineRecord,
  foldEarlierRows,
  getAgendaPreviewRows,
  OVERDUE_PREVIEW,
  type TimelineGapRow,
  type TimelineStatus,
  type TodayBuckets,
  type TodayTimelineRow,
} from './todayTimeline'

/** Builds the rows of the Today list and the Upcoming list, which are virtualized. */

type TodaySectionId = 'byTime' | 'noTime' | 'overdue'

/** Parts of the list that are collapsed until the user expands them. */
export type CollapsedSection = 'earlier' | 'current' | 'overdue'

export type CardRow = {kind: 'card'; key: string; record: TimelineRecord; mark?: TimelineStatus}

export type TodayRow =
  | CardRow
  | {kind: 'gap'; key: string; gap: TimelineGapRow}
  | {kind: 'section'; key: TodaySectionId; count: number}
  | {kind: 'reveal'; key: string; part: CollapsedSection; count: number}
  | {kind: 'earlier'; key: string}
  | {kind: 'quiet'; key: string}

export type UpcomingRow =
  | CardRow
  | {kind: 'calm'; key: string}
  | {kind: 'day'; key: string; day: Date; count: number}
  | {kind: 'emptyDay'; key: string}

/** The virtualized list reuses a row's view only for rows of the same type. */
export const getRowItemType = (row: TodayRow | UpcomingRow) =>
  row.kind === 'card' ? row.record.kind : row.kind

const cardRow = (record: TimelineRecord, mark?: TimelineStatus): CardRow => ({
  kind: 'card',
  key: `${record.kind}:${record.id}`,
  record,
  mark,
})

const timelineRow = (row: TodayTimelineRow): TodayRow =>
  row.type === 'gap'
    ? {kind: 'gap', key: `gap:${row.start.getTime()}`, gap: row}
    : cardRow(row.item, row.status)

const revealRow = (part: CollapsedSection, count: number): TodayRow[] =>
  count > 0 ? [{kind: 'reveal', key: `reveal:${part}`, part, count}] : []

interface TodayRowOptions {
  now: Date
  revealed: ReadonlySet<CollapsedSection>
  /**
   * Total counts, set when the lists come from the startup cache, which holds only their first
   * items.
   */
  counts?: {allDay: number; overdue: number}
}

/** Returns no rows for an empty day. */
export function buildTodayRows(
  {timed, allDay, overdue}: TodayBuckets,
  {now, revealed, counts = {allDay: allDay.length, overdue: overdue.length}}: TodayRowOptions,
): TodayRow[] {
  if (timed.length + allDay.length + overdue.length === 0) return []
  const {earlier, current} = foldEarlierRows(buildTimelineRows(timed, now))
  const shown = revealed.has('current') ? current : getAgendaPreviewRows(current, CURRENT_PREVIEW)
  const late = revealed.has('overdue') ? overdue : overdue.slice(0, OVERDUE_PREVIEW)

  const rows: TodayRow[] = [{kind: 'section', key: 'byTime', count: timed.length}]
  if (timed.length === 0) rows.push({kind: 'quiet', key: 'quiet'})
  if (!revealed.has('earlier')) rows.push(...revealRow('earlier', countItems(earlier)))
  else if (earlier.length > 0)
    rows.push({kind: 'earlier', key: 'earlier'}, ...earlier.map(timelineRow))
  rows.push(
    ...shown.map(timelineRow),
    ...revealRow('current', countItems(current) - countItems(shown)),
  )

  if (allDay.length > 0) {
    rows.push({kind: 'section', key: 'noTime', count: counts.allDay})
    rows.push(...allDay.map(item => cardRow(item)))
  }
  if (overdue.length > 0) {
    rows.push({kind: 'section', key: 'overdue', count: counts.overdue})
    rows.push(
      ...late.map(item => cardRow(item)),
      ...revealRow('overdue', counts.overdue - late.length),
    )
  }
  return rows
}

/** Returns the days that have items, or only the selected day. */
export function buildUpcomingRows(
  days: readonly Date[],
  byDay: UpcomingItemsByDay,
  selectedDay: string | null,
): UpcomingRow[] {
  const rows = days.flatMap((day): UpcomingRow[] => {
    const key = getDateKey(day)
    const items = byDay.get(key)
    const count = countDayItems(items)
    if (!items || (selectedDay === null ? count === 0 : selectedDay !== key)) return []
    return [
      {kind: 'day', key, day, count},
      ...items.events.map(event => cardRow({kind: 'event', id: event.id, raw: event})),
      ...items.tasks.map(task => cardRow({kind: 'task', id: task.id, raw: task})),
      ...(count === 0 ? [{kind: 'emptyDay', key: `empty:${key}`} as const] : []),
    ]
  })
  return rows.some(({kind}) => kind === 'card') ? rows : [{kind: 'calm', key: 'calm'}, ...rows]
}
