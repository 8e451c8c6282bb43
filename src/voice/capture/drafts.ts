/** What a dictation says about a task; the keys that it doesn't name are missing. */
export type DictatedFields = Record<string, unknown>

const DATE = /^\d{4}-\d\d-\d\d$/
const MIDNIGHT = /T00:00(?::00(?:\.000)?)?$/

function normalizePair(fields: DictatedFields, dateKey: string, hasTimeKey: string) {
  if (!(dateKey in fields) && !(hasTimeKey in fields)) return {}
  const date = fields[dateKey]
  const hasTime = fields[hasTimeKey]
  if (typeof date !== 'string') return {[hasTimeKey]: hasTime}
  if (DATE.test(date)) return {[dateKey]: `${date}T00:00:00.000`, [hasTimeKey]: false}
  return {[hasTimeKey]: MIDNIGHT.test(date) && hasTime !== true ? false : hasTime}
}

/** A day without a time comes as a date alone or as its midnight; neither means twelve at night. */
export const normalizeTaskDraft = (fields: DictatedFields): DictatedFields => ({
  ...fields,
  ...normalizePair(fields, 'scheduledAt', 'scheduledHasTime'),
  ...normalizePair(fields, 'deadline', 'deadlineHasTime'),
})
