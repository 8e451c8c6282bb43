import type {ApiFetch} from '@/auth/types'
import {i18n} from '@/i18n/i18n'
import {createProposalSubmitter, wasWorkspaceCreatedSince} from './proposalSubmitter'
import {getWorkspaceDraftCardWorkspace, toEventCard, toNoteCard, toTaskCard} from './draft'
import {
  normalizeWorkspaceProposalDraft,
  parseWorkspaceCreateResponse,
  toWorkspaceCreateBody,
} from './workspaceCreatePayloads'

beforeAll(() => i18n.setLanguage('en'))

const now = new Date('2026-03-10T08:00:00.000Z')

test('only non-empty answers are sent, unchanged', () => {
  const answers = {a: ' a boat ', b: '  ', c: [], d: ['Wood', 'Nails']}
  expect(toWorkspaceCreateBody('Boat', answers, now)).toMatchObject({
    now: '2026-03-10T08:00:00.000Z',
    answers: [
      {questionId: 'a', answer: ' a boat '},
      {questionId: 'd', answer: ['Wood', 'Nails']},
    ],
  })
  expect(toWorkspaceCreateBody('Boat', {b: ' '}, now)).not.toHaveProperty('answers')
})

test.each([
  [
    'an invalid list of questions',
    {status: 'needs_clarification', questions: 'none'},
    'AI asked for clarification but returned no questions.',
  ],
  [
    'a prompt that isn’t a project request',
    {status: 'not_workspace_request', redirectMessage: ''},
    'This does not look like a project request. Try describing the project goal.',
  ],
  ['a refusal with its reason', {status: 'blocked', message: '', reason: 'No boats'}, 'No boats'],
  ['a proposal without a draft', {status: 'ready_for_preview'}, 'Could not create the project'],
  ['an empty response', null, 'Could not create the project'],
])('%s results in an error message', (_reply, reply, message) => {
  expect(parseWorkspaceCreateResponse(reply, [])).toEqual({kind: 'refused', message})
})

test('questions and options in all known formats are normalized', () => {
  const questions = [
    {id: 'a', type: 'number', question: 'How many?', whyNeeded: 'For the plan'},
    {type: 'single_select', options: [{label: 'A'}, 'B'], required: true},
  ]
  expect(
    parseWorkspaceCreateResponse({status: 'needs_clarification', questions}, []),
  ).toMatchObject({
    questions: [
      {id: 'a', type: 'short_text', why_needed: 'For the plan', required: false},
      {id: '1', options: ['A', 'B'], required: true},
    ],
  })
})

test('a draft gets our own colours and keeps its phases unchanged', () => {
  const phases = [{title: 'Plan', extra: 1}]
  const raw = {name: ' Boat ', color: '#000000', type: 'work', visibility: 'shared'}
  const draft = normalizeWorkspaceProposalDraft({...raw, phases: [null, ...phases]})
  expect(draft).toMatchObject({name: 'Boat', type: 'Personal', visibility: 'Private'})
  expect(draft.phases).toEqual(phases)
  expect(draft.color).not.toBe('#000000')
})

const draft = normalizeWorkspaceProposalDraft({name: 'Boat trip', goal: 'Sail'})

test.each([
  [
    'a minute before the attempt',
    {name: 'boat  TRIP ', createdAt: '2026-03-10T07:59:00.000Z'},
    true,
  ],
  ['earlier', {name: 'Boat trip', createdAt: '2026-03-10T07:58:59.999Z'}, false],
  [
    'without createdAt but updated since',
    {name: 'Boat trip', updatedAt: '2026-03-10T08:00:00.000Z'},
    true,
  ],
  [
    'for another goal',
    {name: 'Boat trip', goal: 'Row', createdAt: '2026-03-10T08:00:00.000Z'},
    false,
  ],
])(
  'the workspace counts as created by this attempt when it was created %s: %j',
  (_when, project, expected) => {
    expect(wasWorkspaceCreatedSince([null, {goal: 'sail', ...project}], draft, now.getTime())).toBe(
      expected,
    )
  },
)

test('a retry reuses the idempotency key and finds a workspace that the first attempt created', async () => {
  let time = now.getTime()
  const keys: unknown[] = []
  const projects: object[] = []
  const apiFetch = (async (path: string, options?: {headers?: Record<string, string>}) => {
    if (path === '/workspaces') return time === now.getTime() ? [] : projects
    keys.push(options?.headers?.['Idempotency-Key'])
    projects.push({name: 'Boat trip', goal: 'Sail', createdAt: new Date(time).toISOString()})
    throw new Error('Cut off')
  }) as ApiFetch
  const confirm = createProposalSubmitter({apiFetch, createUuid: () => 'uuid', now: () => time})
  expect(await confirm(draft)).toBe(false)
  time += 600_000
  projects.splice(1)
  expect(await confirm(draft)).toBe(true)
  expect(keys).toEqual(['workspace-confirm-uuid', 'workspace-confirm-uuid'])
})

test.each([[null], [7], ['x'], [{}], [[7]], [{length: 2}]])(
  'a draft that contains %j is shown with valid texts and lists',
  odd => {
    const part = {title: odd, description: odd, subtasks: odd, source: odd, text: odd, start: odd}
    const draft = normalizeWorkspaceProposalDraft({
      phases: [odd, part],
      initialTasks: [odd, part],
      calendarEvents: [odd, part],
      notes: [odd, part],
      productivityStrategy: {name: odd, rules: odd},
    })
    const project = getWorkspaceDraftCardWorkspace(draft)
    const tasks = draft.initialTasks.map((task, index) => toTaskCard(task, index, project))
    const events = draft.calendarEvents.map((event, index) => toEventCard(event, index, project))
    const notes = draft.notes.map((note, index) => toNoteCard(note, index, project))
    const texts = [
      ...draft.phases.map(({title}) => title),
      ...tasks.flatMap(({title, description = ''}) => [title, description ?? '']),
      ...events.flatMap(({title, source = ''}) => [title, source ?? '']),
      ...notes.flatMap(({title, text}) => [title, text]),
      draft.productivityStrategy?.name,
    ]
    expect(texts.map(text => typeof text)).toEqual(texts.map(() => 'string'))
    expect(tasks.every(({subtasks = []}) => Array.isArray(subtasks))).toBe(true)
  },
)
