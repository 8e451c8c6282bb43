import {fillEventForm} from './eventForm'
import {eventFormReducer} from './eventFormReducer'
import {buildEventPayload} from './eventPayload'

const now = new Date(2026, 11, 25, 10, 7)
const rule = (rrule: string) => ({
  type: 'rule' as const,
  rule: rrule ? {rrule, dtstart: '2026-12-15T12:00:00', timezone: 'Europe/Berlin'} : null,
  now,
})
/** The chosen day isn't lost while the user looks through the kinds of repeat. */
it.each([
  [['FREQ=YEARLY;BYMONTH=12;BYMONTHDAY=15', 'FREQ=WEEKLY;BYDAY=TU'], '2026-12-29'],
  [['FREQ=YEARLY;BYMONTH=12;BYMONTHDAY=15', ''], '2026-12-15'],
  [['FREQ=MONTHLY;BYMONTHDAY=15', 'FREQ=DAILY;INTERVAL=1'], '2026-12-25'],
  [['FREQ=WEEKLY;BYDAY=TU', 'FREQ=WEEKLY;BYDAY=TU,FR'], '2026-12-25'],
])('%s begins on %s', (rules, date) => {
  const filled = fillEventForm({selectedDate: new Date(2026, 11, 15, 12)}, now)
  const form = rules.reduce((f, r) => eventFormReducer(f, rule(r)), filled)
  expect(buildEventPayload(form, {workspace: null}, now, filled).date).toBe(date)
})
