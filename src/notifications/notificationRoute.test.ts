/*
 * Checks which in-app route a notification leads to, with a small lookup table in place of the
 * record store. Each case names only the fields that decide it, and the rest are filled with
 * neutral defaults. The digest test sets the language itself, because the title is compared with
 * the translation that is current at the time of the call.
 */
import {i18n} from '@/i18n/i18n'
import type {NotificationRecord} from './types'
import {getNotificationRoute} from './notificationRoute'

/**
 * Keys join kind and ID with a space, as `getRoute` does. `virtual run` maps to another ID, so a
 * route must use the ID that the lookup returns. An absent key means that the record isn't in the
 * store.
 */
const ids: Partial<Record<string, string>> = {
  'task milk': 'milk',
  'task virtual run': 'run',
  'event call 1': 'call 1',
  'note idea': 'idea',
}

const getRoute = (fields: Partial<NotificationRecord>) =>
  getNotificationRoute(
    {id: 'n', type: 'system', title: '', message: '', timestamp: '', isRead: false, ...fields},
    (kind, id) => ids[`${kind} ${id}`],
  )

const report = (data: Record<string, unknown>, sourceId?: string) => ({
  data: {kind: 'daily-report', ...data},
  sourceId,
  sourceType: 'task',
})
/**
 * The date is inserted as it stands, so cases must pass it already encoded.
 */
const reportRoute = (date: string) => `/ai?tab=report&reportDate=${date}&from=push`

// Several rows pin precedence: a project update without a usable ID must not fall through to the
// AI route. `10%2F3` is decoded to `10/3` and encoded once again, not doubly. `%E0%A4%A` can't be
// decoded, so its percent signs themselves become `%25`.
test.each<[string, Partial<NotificationRecord>, string | undefined]>([
  ['a task', {sourceType: 'task', sourceId: 'milk'}, '/tasks?openTaskId=milk'],
  [
    'an occurrence that has its own record by now',
    {sourceType: 'task', sourceId: 'virtual run'},
    '/tasks?openTaskId=run',
  ],
  ['a task that the store does not hold', {sourceType: 'task', sourceId: 'gone'}, undefined],
  ['an event', {sourceType: 'event', sourceId: 'call 1'}, '/calendar?openEventId=call%201'],
  ['a note', {sourceType: 'note', sourceId: 'idea'}, '/notes?openNoteId=idea'],
  ['a kind of record without a screen', {sourceType: 'invoice', sourceId: 'milk'}, undefined],
  ['no source', {}, undefined],
  ['AI', {sourceType: 'ai'}, '/ai?tab=report&from=push'],
  [
    'task help, whatever the source type is',
    {data: {kind: 'TASK_HELP_RUN_STATUS', taskId: 'a', runId: 'b'}, sourceType: 'ai'},
    '/tasks?openHelpTaskId=a&openHelpRunId=b',
  ],
  [
    'the source of a finished run without a result',
    {data: {taskId: 'milk', runId: 'b', status: 'COMPLETED'}, sourceType: 'task', sourceId: 'milk'},
    '/tasks?openTaskId=milk',
  ],
  [
    'a project, with its ID unchanged',
    {data: {kind: 'pm-project-update', workspaceId: ' w '}},
    '/ai?pmProjectId=%20w%20',
  ],
  [
    'a project update that names no project',
    {data: {kind: 'pm-project-update', workspaceId: ' '}, sourceType: 'ai'},
    undefined,
  ],
  [
    'a report’s own date',
    report({reportDate: '2025-03-10', url: '/?date=x'}),
    reportRoute('2025-03-10'),
  ],
  ['a report with an empty date', report({reportDate: ''}), reportRoute('')],
  ['a report dated by its link', report({url: '/r?a=1&date=10%2F3&b=2'}), reportRoute('10%2F3')],
  [
    'a link that is badly encoded',
    report({url: '/r?date=%E0%A4%A'}),
    reportRoute('%25E0%25A4%25A'),
  ],
  [
    'a report dated by its source',
    report({url: '/r?date=&b=2'}, 'daily-report:anna:2025-03-10'),
    reportRoute('2025-03-10'),
  ],
  ['a report without a date', report({}), reportRoute('yesterday')],
])('%s', (_situation, fields, route) => {
  expect(getRoute(fields)).toBe(route)
})

test('a morning digest is recognized by its title in the current language', () => {
  const title = ' Morning Digest READY '
  i18n.setLanguage('en')
  expect(getRoute({title})).toBe('/ai?tab=report&from=push')
  // The same title no longer matches, and without a source there is no other route.
  i18n.setLanguage('ru')
  expect(getRoute({title})).toBeUndefined()
})
