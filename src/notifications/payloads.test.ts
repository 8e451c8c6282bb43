/*
 * Checks how loosely structured payloads are recognized, cleaned and turned into routes. The cases
 * pass either a whole notification with `data` or the bare payload, since the parsers accept both.
 * They also cover which links count as internal and when two notifications about a run are
 * duplicates.
 */
import {
  areTaskRunNotificationsSemanticDuplicates,
  getSafeInternalNotificationRoute,
  getTaskHelpNotificationData,
  getTaskHelpNotificationRoute,
  getTaskRunNotificationData,
  getTaskRunNotificationRoute,
  isPmProjectUpdateNotificationData,
} from './payloads'

// A matching link is enough without a kind, and its IDs are decoded. Each ID is chosen separately:
// in the last row `t` comes from the field, while `b` still comes from the link.
test.each([
  ['a kind in any letter case', {kind: 'task_help_run_status', taskId: 't', runId: 'r'}, 't', 'r'],
  ['a link alone, with a query', {deepLink: '/tasks/my%20task/help/r?from=push'}, 'my task', 'r'],
  ['fields win over the link', {url: '/tasks/a/help/b', taskId: 't'}, 't', 'b'],
])('task help: %s', (_situation, data, taskId, runId) => {
  expect(getTaskHelpNotificationData({id: 'n', data})).toMatchObject({taskId, runId})
})

// The link pattern is anchored at the end of the path, so a trailing slash prevents a match. A
// kind alone isn't enough either, because both IDs are required.
test.each([
  [
    '`kind` takes precedence over `type`',
    {kind: 'x', type: 'TASK_HELP_RUN_STATUS', taskId: 't', runId: 'r'},
  ],
  ['a slash after the run', {url: '/tasks/t/help/r/'}],
  ['an external URL', {url: 'https://tandeo.example/tasks/t/help/r'}],
  ['a URL without a scheme', {url: '//evil.example/tasks/t/help/r'}],
  ['a broken encoding', {url: '/tasks/%E0%A4%A/help/r'}],
  ['no run', {kind: 'TASK_HELP_RUN_STATUS', taskId: 't'}],
  ['no payload', ['TASK_HELP_RUN_STATUS']],
])('no task help: %s', (_situation, payload) => {
  expect(getTaskHelpNotificationRoute(payload)).toBeUndefined()
})

test('a task-help payload keeps its own fields and cleans those it knows', () => {
  const kind = 'TASK_HELP_RUN_STATUS'
  const ids = {kind, taskId: 't', runId: 'r'}
  expect(getTaskHelpNotificationData({...ids, status: ' Ready ', revision: 3, extra: 1})).toEqual({
    ...ids,
    status: 'ready',
    revision: 3,
    inputRequestId: undefined,
    extra: 1,
  })
  // A status or revision of the wrong form is cleared, but the payload is still accepted, as its
  // IDs are valid.
  expect(getTaskHelpNotificationData({...ids, status: 'COMPLETED', revision: '3'})).toMatchObject({
    status: undefined,
    revision: undefined,
  })
})

const completed = {taskId: 't', runId: 'r', status: 'completed'}

// Only a completed run opens its result, so the other two accepted statuses lead to the run
// itself. `RUNNING` is not an accepted status and hides the run's own `COMPLETED`, so there is no
// route despite the note.
test.each([
  ['a question', {...completed, status: 'NEEDS_INPUT'}, '/tasks?openTaskRunId=r&taskId=t'],
  [
    'IDs with special characters',
    {taskId: 'a&b', runId: 'c/d?', status: 'FAILED'},
    '/tasks?openTaskRunId=c%2Fd%3F&taskId=a%26b',
  ],
  [
    'a note wins over a link',
    {...completed, resultEntityId: 'n', url: '/tasks/x'},
    '/notes?openNoteId=n',
  ],
  ['an internal link', {...completed, result: {url: '/tasks/x?a=1#b'}}, '/tasks/x?a=1#b'],
  ['an external link', {...completed, url: 'https://evil.example/tasks'}, undefined],
  [
    'fields in the run',
    {taskRun: {id: 'r', taskId: 't', status: 'FAILED'}},
    '/tasks?openTaskRunId=r&taskId=t',
  ],
  [
    'the notification’s status takes precedence over the run’s',
    {status: 'RUNNING', run: {id: 'r', taskId: 't', status: 'COMPLETED', noteId: 'n'}},
    undefined,
  ],
  [
    'task help is no task run',
    {...completed, kind: 'TASK_HELP_RUN_STATUS', noteId: 'n'},
    undefined,
  ],
  [
    'an incomplete surrogate pair',
    {...completed, noteId: 'a\uD800'},
    '/notes?openNoteId=a%EF%BF%BD',
  ],
])('task run: %s', (_situation, data, route) => {
  expect(getTaskRunNotificationRoute({id: 'n', data})).toBe(route)
})

// Links are judged after URL parsing, not as raw text. Both `..` and `%2e%2e` are resolved first,
// so `/notes/%2e%2e/settings` becomes `/settings` and is refused. The parser also reads a
// backslash as a slash and drops tabs, which turns those two rows into links to another host. The
// path check is case-sensitive and needs a whole segment, hence the refusal of `/Tasks` and
// `/tasksomething`.
test.each([
  ['tasks?tab=today', '/tasks?tab=today'],
  ['/notes/../tasks/x', '/tasks/x'],
  ['/notes/%2e%2e/settings', undefined],
  ['/tasksomething', undefined],
  ['/Tasks', undefined],
  ['/settings', undefined],
  ['//evil.example/tasks', undefined],
  ['/\\evil.example/tasks', undefined],
  ['\t/\t/evil.example/tasks', undefined],
  ['javascript:alert(1)', undefined],
  ['  ', undefined],
  [null, undefined],
])('the link %j leads to %s', (link, route) => {
  expect(getSafeInternalNotificationRoute(link)).toBe(route)
})

test('the same status of a run within 15 seconds is a duplicate', () => {
  const at = (timestamp: string | undefined, noteId = 'n') => ({
    timestamp,
    data: {...completed, noteId},
  })
  const first = at('2025-03-10T10:00:00.000Z')
  const areDuplicates = areTaskRunNotificationsSemanticDuplicates
  // The limit is inclusive: 15,000 ms still counts, while 15,001 ms doesn't.
  expect(areDuplicates(first, at('2025-03-10T10:00:15.000Z'))).toBe(true)
  // The later notification comes first here, as the absolute difference makes the order
  // irrelevant.
  expect(areDuplicates(at('2025-03-10T10:00:15.001Z'), first)).toBe(false)
  // The note ID is part of the key, so another note makes another result even one second later.
  expect(areDuplicates(first, at('2025-03-10T10:00:01.000Z', 'other'))).toBe(false)
  expect(areDuplicates(first, at(undefined))).toBe(false)
  // Without run data there is no key, and two missing keys must not count as equal, even with
  // identical timestamps.
  expect(areDuplicates({timestamp: first.timestamp}, {timestamp: first.timestamp})).toBe(false)
})

// The kind is compared exactly, unlike the kind of task help, which may have any letter case.
test('a project update needs the ID of its project', () => {
  const kind = 'pm-project-update'
  expect(isPmProjectUpdateNotificationData({kind, workspaceId: 'w'})).toBe(true)
  expect(isPmProjectUpdateNotificationData({kind, workspaceId: ' '})).toBe(false)
  expect(isPmProjectUpdateNotificationData({kind, workspaceId: 7})).toBe(false)
  expect(isPmProjectUpdateNotificationData({kind: 'PM-PROJECT-UPDATE', workspaceId: 'w'})).toBe(
    false,
  )
  expect(getTaskRunNotificationData(undefined)).toBeUndefined()
})
