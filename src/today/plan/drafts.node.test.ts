import type {KeyValueStore} from '@/platform/types'
import {normalizeDayPlansResponse} from './dayPlan'
import {
  clearTodayPlanDraft,
  getDraftPlanSummary,
  getTodayPlanDraftKey,
  writeTodayPlanDraft,
} from './drafts'

const noon = new Date(2026, 2, 10, 12)

function storageWith(values: Record<string, string> = {}) {
  const storage: KeyValueStore = {
    getItem: async key => values[key] ?? null,
    setItem: async (key, value) => void (values[key] = value),
    removeItem: async key => {
      delete values[key]
    },
  }
  return {storage, values}
}

test.each([
  ['anna', 'ai-plan-draft-anna-2026-03-10'],
  ['  an na ', 'ai-plan-draft-an%20na-2026-03-10'],
  [' ', null],
  [undefined, null],
])('the draft of user "%s" has the storage key %s', (userId, key) => {
  expect(getTodayPlanDraftKey(userId, noon)).toBe(key)
})

test('today’s draft has a summary, and earlier drafts are deleted', async () => {
  const {storage, values} = storageWith({
    'ai-plan-draft-2026-03-10': 'nobody’s',
    'ai-plan-draft-anna-2026-03-03': 'last week’s',
    'ai-plan-draft-boris-2026-03-10': 'somebody else’s',
  })
  const draft = normalizeDayPlansResponse({date: '2026-03-10', primaryTasks: ['a', 'b']})
  await writeTodayPlanDraft('anna', draft, noon, storage)
  expect(await getDraftPlanSummary('anna', noon, storage)).toEqual({status: 'draft', taskCount: 2})
  expect(Object.keys(values).toSorted()).toEqual([
    'ai-plan-draft-anna-2026-03-10',
    'ai-plan-draft-boris-2026-03-10',
  ])
  await clearTodayPlanDraft('anna', noon, storage)
  expect(await getDraftPlanSummary('anna', noon, storage)).toBeNull()
})

test.each([
  ['{"date":"2026-03-09","plans":[]}', {status: 'outdated', taskCount: 0}, 1],
  ['{"date":"2026-03-10","plans":[]}', {status: 'draft', taskCount: 0}, 1],
  ['{"date":', null, 0],
])('the summary of %s is %j', async (text, summary, left) => {
  const {storage, values} = storageWith({'ai-plan-draft-anna-2026-03-10': text})
  expect(await getDraftPlanSummary('anna', noon, storage)).toEqual(summary)
  expect(Object.keys(values)).toHaveLength(left)
})
