import type {AiAgent, Workspace} from '@/data/types'
import {SMART_CAPTURE_RETRY_QUESTION} from '@/voice/capture/validation'
import {type DetectedDrafts, type DraftsAction, draftsReducer, NO_DRAFTS} from './detectedDrafts'

const anna = {id: 'anna', name: 'Anna'}
const account = {
  workspaces: [
    {id: 'boat', name: 'Boat', members: [{userId: 'anna', user: anna}]},
  ] as Partial<Workspace>[] as Workspace[],
  agents: [{id: 'scout', name: 'Scout'}] as AiAgent[],
}

const call = (name: string, args: object, callId?: string): DraftsAction => ({
  type: 'call',
  call: {name, args: {...args}, callId},
  account,
})
const after = (...actions: DraftsAction[]) => actions.reduce(draftsReducer, NO_DRAFTS)
const titles = ({tasks, events, notes}: DetectedDrafts) =>
  [...tasks, ...events, ...notes].map(({draft}) => draft.title)

const milk = call('createTask', {title: 'Milk', scheduledAt: '2026-03-12'}, 't')
const lunch = {title: 'Lunch', date: '2026-03-12', start: '13:00', type: 'event'}

test('tool calls create drafts and change them by ID', () => {
  const drafts = after(
    milk,
    milk,
    call('createEvent', lunch, 'e'),
    call('createNote', {title: ' Log ', text: ' wind  west \n\n'}, 'n'),
    call('editTask', {draftId: 't', scheduledAt: '2026-03-12T09:00'}),
    call('editEvent', {draftId: 'e', start: '14:00'}),
    call('appendToNote', {draftId: 'n', text: ' and  rain '}),
  )
  expect(drafts.tasks.map(({draft}) => draft)).toEqual([
    {id: 't', title: 'Milk', scheduledAt: '2026-03-12T09:00', scheduledHasTime: true},
  ])
  expect(drafts.events.map(({draft}) => draft)).toEqual([{id: 'e', ...lunch, start: '14:00'}])
  const paragraph = (text: string) => ({type: 'paragraph', content: [{type: 'text', text}]})
  expect(drafts.notes.map(({draft}) => draft)).toEqual([
    {
      id: 'n',
      title: 'Log',
      text: 'wind west\nand rain',
      content: {type: 'doc', content: [paragraph('wind west'), paragraph('and rain')]},
    },
  ])
  const deleted = [
    call('deleteTask', {draftId: 't'}),
    call('deleteEvent', {draftId: 'e'}),
    call('deleteNote', {draftId: 'n'}),
  ].reduce(draftsReducer, drafts)
  expect(titles(deleted)).toEqual([])
})

test.each([
  ['moves the end', {start: '13:00', end: '14:00'}, {}, {end: '16:00'}],
  [
    'keeps an end that was also given',
    {start: '13:00', end: '14:00'},
    {end: '15:10'},
    {end: '15:10'},
  ],
  [
    'turns off all-day',
    {start: '--:--', end: '--:--', allDay: true},
    {},
    {end: null, allDay: false},
  ],
])('a later start %s', (_effect, before, said, expected) => {
  const {events} = after(
    call('createEvent', {...lunch, ...before}, 'e'),
    call('editEvent', {draftId: 'e', start: '15:00', ...said}),
  )
  expect(events[0]?.draft).toMatchObject({start: '15:00', ...expected})
})

const daily = {rrule: 'FREQ=DAILY', dtstart: '2026-03-12T09:00', timezone: 'UTC'}
test.each<[string, DraftsAction[], object]>([
  [
    'a time that only the recurrence rule contains',
    [call('editTask', {draftId: 't', recurring: daily})],
    {scheduledAt: '2026-03-12T09:00', scheduledHasTime: true},
  ],
  [
    "the rule's time on another day",
    [
      call('editTask', {draftId: 't', recurring: daily}),
      call('editTask', {draftId: 't', scheduledAt: '2026-03-14'}),
    ],
    {scheduledAt: '2026-03-14T09:00', scheduledHasTime: true},
  ],
  [
    'its date and time after the recurrence is removed',
    [
      call('editTask', {draftId: 't', recurring: daily}),
      call('editTask', {draftId: 't', recurring: null}),
    ],
    {scheduledAt: '2026-03-12T09:00', scheduledHasTime: true, recurring: null},
  ],
  [
    'midnight set in the editor',
    [
      call('editTask', {draftId: 't', scheduledAt: '2026-03-12T10:00'}),
      {type: 'editTask', key: 'task:t', values: {scheduledAt: '2026-03-12T00:00:00.000'}},
    ],
    {scheduledAt: '2026-03-12T00:00:00.000', scheduledHasTime: true},
  ],
])('a task keeps %s', (_what, actions, expected) => {
  expect(after(milk, ...actions).tasks[0]?.draft).toMatchObject(expected)
})

test.each<[string, object, object, object]>([
  [
    'at the time that only the recurrence rule contains',
    {allDay: true},
    {recurring: daily},
    {start: '09:00', allDay: false},
  ],
  [
    'created at the time that only the recurrence rule contains',
    {recurring: daily},
    {},
    {start: '09:00', allDay: false},
  ],
  [
    'on its first day after the recurrence is removed',
    {recurring: {...daily, rrule: 'FREQ=WEEKLY;BYDAY=MO'}},
    {recurring: null},
    {date: '2026-03-16'},
  ],
])('an event is %s', (_when, fields, said, expected) => {
  const {title, date, type} = lunch
  const create = call('createEvent', {title, date, type, ...fields}, 'e')
  const {events} = after(create, call('editEvent', {draftId: 'e', ...said}))
  expect(events[0]?.draft).toMatchObject(expected)
})

const at = (day: number, hour: number, minute = 0) => new Date(2026, 2, day, hour, minute)
test.each<[string, string, object, object, Date]>([
  [
    'a task moved to another day',
    'Task',
    {scheduledAt: '2026-03-12T13:00'},
    {scheduledAt: '2026-03-14T13:00'},
    at(14, 12, 45),
  ],
  ['an event moved to another time', 'Event', lunch, {start: '15:00'}, at(12, 14, 45)],
  [
    'an event moved to another day as all-day',
    'Event',
    lunch,
    {date: '2026-03-14', start: null, allDay: true},
    at(14, 12, 45),
  ],
])('a reminder moves with %s', (_what, kind, fields, said, remindAt) => {
  const reminders = [{kind: 'before', offsetMinutes: 15, remindAt: '2026-03-12T12:45:00'}]
  const {tasks, events} = after(
    call(`create${kind}`, {title: 'Lunch', ...fields, reminders}, 'd'),
    call(`edit${kind}`, {draftId: 'd', ...said}),
  )
  const [reminder] = [...tasks, ...events][0]!.draft.reminders!
  expect(reminder!.remindAt).toBe(remindAt.toISOString())
})

test('changing an unknown draft asks for clarification, until the next valid call', () => {
  const asked = after(milk, call('editEvent', {draftId: 't', title: 'Cream'}))
  expect(asked.clarification).toBe('Clarify which event to change or cancel.')
  expect(titles(asked)).toEqual(['Milk'])
  const questioned = draftsReducer(asked, call('needsClarification', {question: ' Which one? '}))
  expect(questioned.clarification).toBe('Which one?')
  expect(draftsReducer(questioned, call('createEvent', lunch, 'e')).clarification).toBeNull()
})

test.each([
  ['needsClarification', {question: ' '}, 'Clarify what to create.'],
  ['appendToNote', {draftId: 'n', text: ' '}, 'Say what text to add to the note.'],
  [
    'needsClarification',
    {question: SMART_CAPTURE_RETRY_QUESTION},
    'That was not clear enough. Please say it again a little more precisely.',
  ],
])("%s without text from the model asks in the user's language", (name, args, question) => {
  const note = call('createNote', {title: 'Log', text: 'wind'}, 'n')
  const {clarification, notes} = after(note, call(name, args))
  expect(clarification).toBe(question)
  expect(notes[0]?.draft.text).toBe('wind')
})

test.each([
  ['differing only in case and spaces', 'createEvent', lunch, {...lunch, title: ' lunch '}, 1],
  ['different description', 'createEvent', lunch, {...lunch, description: 'With Anna'}, 1],
  ['different time', 'createEvent', lunch, {...lunch, start: '14:00'}, 2],
  ['different description', 'createTask', {title: 'Milk'}, {title: 'Milk', description: 'Oat'}, 2],
  ['no recurrence', 'createTask', {title: 'Milk'}, {title: 'Milk', recurring: null}, 2],
  ['no reminders', 'createTask', {title: 'Milk'}, {reminders: [], title: 'Milk'}, 1],
])('without IDs, %s: %s', (_difference, name, first, second, count) => {
  expect(titles(after(call(name, first), call(name, second)))).toHaveLength(count)
})

test('unknown projects and assignees are ignored', () => {
  const given = {title: 'Sand', assigneeId: 'anna'}
  const [boat, ghost] = after(
    call('createTask', {...given, workspaceId: 'boat'}, '1'),
    call('createTask', {...given, workspaceId: 'ghost'}, '2'),
  ).tasks
  expect(boat?.draft).toMatchObject({workspaceId: 'boat', assigneeId: 'anna', assignee: anna})
  expect(ghost?.draft).toEqual({id: '2', title: 'Sand'})
})

test('assigning an agent removes the person, and vice versa', () => {
  const withAnna = after(
    call('createTask', {title: 'Sand', workspaceId: 'boat', assigneeId: 'anna'}, 't'),
  )
  const withScout = draftsReducer(
    withAnna,
    call('editTask', {draftId: 't', assigneeAgentId: 'scout'}),
  )
  const [agent] = account.agents
  expect(withScout.tasks[0]?.draft).toMatchObject({
    assigneeId: null,
    assignee: null,
    assigneeAgent: agent,
  })
  const back = draftsReducer(withScout, call('editTask', {draftId: 't', assigneeId: 'anna'}))
  expect(back.tasks[0]?.draft).toMatchObject({assignee: anna, assigneeAgentId: null})
})

test('after a failure only failed drafts remain', () => {
  const drafts = after(
    call('createTask', {title: 'Saved'}),
    call('createTask', {title: 'Failed'}),
    call('createTask', {title: 'Left out'}),
  )
  const [saved, failed, leftOut] = drafts.tasks.map(({key}) => key) as [string, string, string]
  const kept = (
    [
      {type: 'select', key: leftOut, isSelected: false},
      {type: 'begin', keys: [saved, failed]},
      {type: 'status', key: saved, status: 'created'},
      {type: 'status', key: failed, status: 'error'},
      {type: 'keepFailed'},
      call('createTask', {title: 'New'}),
    ] satisfies DraftsAction[]
  ).reduce(draftsReducer, drafts)
  expect(kept.tasks.map(({draft, ...state}) => [draft.title, state])).toEqual([
    ['Failed', {key: failed, isSelected: true, status: 'error'}],
    ['New', {key: expect.any(String), isSelected: true, status: null}],
  ])
  expect(new Set(kept.tasks.map(({key}) => key)).size).toBe(2)
})

test("manual edits keep the draft's ID, and an empty title keeps the old one", () => {
  const drafts = after(milk, call('createNote', {title: 'Log', text: 'Wind'}, 'n'))
  const [task] = drafts.tasks
  const [note] = drafts.notes
  const edited = (
    [
      {type: 'editTask', key: task!.key, values: {title: 'Cream', scheduledAt: null}},
      {type: 'editNote', key: note!.key, title: '', text: 'Calm'},
    ] satisfies DraftsAction[]
  ).reduce(draftsReducer, drafts)
  expect(edited.tasks[0]?.draft).toMatchObject({id: 't', title: 'Cream', scheduledAt: null})
  expect(edited.notes[0]?.draft).toMatchObject({id: 'n', title: 'Log', text: 'Calm'})
  const removed = draftsReducer(edited, {type: 'remove', kind: 'task', key: task!.key})
  expect(titles(removed)).toEqual(['Log'])
})
