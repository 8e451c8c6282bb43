import type {Task} from '@/data/types'
import {createVirtualClock} from '../../../../testing/virtualClock'
import {noteAiCopy} from '../copy'
import {buildTaskDraftsFromPayload} from './drafts'
import {createTaskExtraction} from './extraction'

const note = {id: 'n', workspaceId: 'w'}

test.each([
  ['no title', {description: 'x'}, null],
  ['a title that isn’t a string', {title: 5, name: 'Call'}, null],
  ['a long title', {title: 'T'.repeat(100)}, {title: `${'T'.repeat(95)}…`}],
  [
    'only a title',
    {title: ' Call '},
    {title: 'Call', noteId: 'n', workspaceId: 'w', priority: 'none'},
  ],
  ['a date in words', {title: 'Call', deadline: 'next week'}, {deadline: null}],
  [
    'a duration that isn’t a number',
    {title: 'Call', durationMinutes: '30'},
    {durationMinutes: null},
  ],
  [
    'a confidence above 1',
    {title: 'Call', priority: 'HIGH', score: 1.7},
    {priority: 'none', confidence: 1},
  ],
])('a proposed task with %s', (_situation, entry, expected) => {
  const drafts = buildTaskDraftsFromPayload({result: {tasks: [entry]}}, note)
  if (expected) expect(drafts).toMatchObject([expected])
  else expect(drafts).toEqual([])
})

function openSheet(reply: () => unknown, refused = new Set<string>()) {
  const clock = createVirtualClock()
  const created: (string | undefined)[] = []
  const log: string[] = []
  const close = jest.fn()
  jest.spyOn(console, 'warn').mockImplementation(() => {})
  const extraction = createTaskExtraction({
    clock,
    async apiFetch() {
      log.push('asked')
      return reply()
    },
    getNote: () => note,
    async sendNote() {
      await clock.advance(1)
      log.push('sent')
    },
    async createTask({title}: Partial<Task>) {
      if (refused.has(title!)) throw new Error('refused')
      created.push(title)
    },
    close,
  })
  return {clock, created, log, close, refused, extraction}
}

test('tasks that couldn’t be created stay selected, and the final count includes all created ones', async () => {
  const reply = [
    {id: 'a', title: 'A'},
    {id: 'b', title: 'B'},
    {id: 'c', title: 'C'},
  ]
  const {extraction, refused, created, clock, close} = openSheet(() => reply, new Set('B'))
  await extraction.extract()
  extraction.toggle('c')
  await extraction.createSelected()
  expect(extraction.get()).toMatchObject({
    drafts: [{id: 'b'}, {id: 'c'}],
    selectedIds: new Set('b'),
    message: noteAiCopy.tasksPartiallyCreated(1, 1),
  })
  refused.clear()
  extraction.toggle('c')
  await extraction.createSelected()
  expect(created).toEqual(['A', 'B', 'C'])
  expect(extraction.get()).toMatchObject({outcome: {kind: 'complete', created: 3}, drafts: []})
  await clock.advance(1599)
  expect(close).not.toHaveBeenCalled()
  await clock.advance(1)
  expect(close).toHaveBeenCalledTimes(1)
})

test('if no task could be created, drafts and selection stay unchanged', async () => {
  const {extraction} = openSheet(() => [{title: 'A'}], new Set('A'))
  await extraction.extract()
  const {drafts, selectedIds} = extraction.get()
  await extraction.createSelected()
  const message = noteAiCopy.tasksCreationFailed(1)
  expect(extraction.get()).toMatchObject({drafts, selectedIds, outcome: null, message})
})

test('the latest edits are synced before the extraction is requested', async () => {
  const {extraction, log} = openSheet(() => [])
  await extraction.extract()
  expect(log).toEqual(['sent', 'asked'])
})

test('a failed extraction shows an error, and the next one clears it', async () => {
  let reply: () => unknown = () => {
    throw new Error('offline')
  }
  const {extraction} = openSheet(() => reply())
  await extraction.extract()
  expect(extraction.get()).toMatchObject({message: noteAiCopy.extractFailed, isExtracting: false})
  reply = () => []
  await extraction.extract()
  expect(extraction.get()).toMatchObject({message: noteAiCopy.noTasksFound, drafts: []})
})
