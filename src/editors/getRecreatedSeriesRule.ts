import {convertRuleToDeviceZone} from '@/data/recurrence/zones'
import type {RecurringRule} from '@/data/types'
import {safeDate} from '@/i18n/dates'
import {getDeviceTimeZone} from '@/i18n/locale'

interface SavedSeries {
  recurring: RecurringRule
  changes?: readonly string[]
  occurrenceAt?: string | null
  scheduledHasTime?: boolean
}

/** The rule for recreating a deleted series at the times that the editor shows, in the device's time zone. */
export function getRecreatedSeriesRule({
  recurring,
  changes = [],
  occurrenceAt,
  scheduledHasTime = true,
}: SavedSeries): RecurringRule {
  // Without a change of date, the editor returns the stored rule, which is in the series' own time zone.
  const isStored = !['scheduledAt', 'date', 'recurring'].some(name => changes.includes(name))
  const isElsewhere = isStored && scheduledHasTime
  const rule = isElsewhere ? convertRuleToDeviceZone(recurring, safeDate(occurrenceAt)) : recurring
  return {...rule, timezone: getDeviceTimeZone()}
}
