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

/** For a series that is gone and begins anew where the editor shows it: on the clock of this device. */
export function getRecreatedSeriesRule({
  recurring,
  changes = [],
  occurrenceAt,
  scheduledHasTime = true,
}: SavedSeries): RecurringRule {
  // The editor hands out the stored rule, for the days of its own zone, where nobody has moved it.
  const isStored = !['scheduledAt', 'date', 'recurring'].some(name => changes.includes(name))
  const isElsewhere = isStored && scheduledHasTime
  const rule = isElsewhere ? convertRuleToDeviceZone(recurring, safeDate(occurrenceAt)) : recurring
  return {...rule, timezone: getDeviceTimeZone()}
}
