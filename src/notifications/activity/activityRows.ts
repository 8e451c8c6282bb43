/*
 * Flattens the entries into one list of heading and entry rows. The order of `ACTIVITY_DAY_KEYS`
 * decides the order of the groups, and within a day the entries keep the order in which they were
 * passed.
 */
import {ACTIVITY_DAY_KEYS, activityDayKey, relativeDayLabel} from '@/i18n/dates'
import type {ActivityEntry, ActivityFilter} from './entries'

export type ActivityRow =
  | {type: 'day'; key: string; label: string; isFirst: boolean}
  | {type: 'entry'; key: string; entry: ActivityEntry}

/** Builds the rows of the virtualized feed: the entries, grouped under day headings. */
export function buildActivityRows(
  entries: readonly ActivityEntry[],
  filter: ActivityFilter,
  now: Date,
): ActivityRow[] {
  const shown = entries.filter(({kind}) => filter === 'all' || kind === filter)
  const rows: ActivityRow[] = []
  for (const day of ACTIVITY_DAY_KEYS) {
    const entriesOfDay = shown.filter(({occurredAt}) => activityDayKey(occurredAt, now) === day)
    if (entriesOfDay.length === 0) continue
    // `rows` is still empty at the first day that has entries, even if earlier days were skipped.
    rows.push({
      type: 'day',
      key: `day:${day}`,
      label: relativeDayLabel(day),
      isFirst: rows.length === 0,
    })
    for (const entry of entriesOfDay) rows.push({type: 'entry', key: entry.id, entry})
  }
  return rows
}
