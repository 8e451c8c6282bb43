/*
 * Checks the functions behind the card texts and the list's filters. The cases are partial objects
 * cast to the full types, so each one names only the fields that matter to it.
 */
import type {Workspace, WorkspaceMember} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import {
  getMemberInitials,
  getUpdatedLabel,
  getWorkspaceProgress,
  matchesWorkspaceFilter,
} from './cardFacts'

// The label's text and date format can depend on the language, so it is set before the tests run.
beforeAll(() => i18n.setLanguage('en'))

const project = (fields: object) => fields as Workspace

test('a shared work project is listed under Shared but not under Work', () => {
  const shared = project({type: 'Work', visibility: 'Shared'})
  const unshared = project({type: 'Work', visibility: 'Private'})
  const listed = (one: Workspace) =>
    (['All', 'Personal', 'Work', 'Shared'] as const).filter(filter =>
      matchesWorkspaceFilter(one, filter),
    )
  expect(listed(shared)).toEqual(['All', 'Shared'])
  expect(listed(unshared)).toEqual(['All', 'Work'])
  expect(listed(project({type: 'Other'}))).toEqual(['All'])
})

// 101.6 is rounded to 102 and then capped at 100. A null field is passed over, but the string '50'
// counts as present, so the result is null and not the 20 from `progress`.
test.each([
  [{progress: 101.6}, 100],
  [{progress: -3}, 0],
  [{completionPercent: null, progressPercent: 42.5}, 43],
  [{completionPercent: '50', progress: 20}, null],
  [{}, null],
])('progress sent as %j', (fields, expected) => {
  expect(getWorkspaceProgress(project(fields))).toBe(expected)
})

test.each([
  [{userId: 'u', user: {id: 'u', name: 'Anna Maria Lopez'}}, 'AM'],
  [{userId: 'u', user: {id: 'u', email: 'ivan@example.com'}}, 'I'],
  [{userId: '', user: null}, '?'],
])('the initials of %j', (member, expected) => {
  expect(getMemberInitials(member as WorkspaceMember)).toBe(expected)
})

// Passing `now` keeps the result independent of the day on which the test runs.
test('the year is shown only when it isn’t the current one', () => {
  const now = new Date(2026, 2, 10)
  const label = (updatedAt: string) => getUpdatedLabel(project({updatedAt}), now)
  expect(label('2026-03-05T10:00:00.000Z')).not.toContain('2026')
  expect(label('2025-03-05T10:00:00.000Z')).toContain('2025')
  expect(label('soon')).toBeNull()
})
