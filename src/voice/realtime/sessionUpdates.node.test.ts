import type {AiAgent, Workspace} from '@/data/types'
import type {JsonSchema} from '../capture/types'
import {buildEventDraftSessionUpdate, buildTaskDraftSessionUpdate} from './formSessions'
import {
  buildAssistantPromptDictationSessionUpdate,
  buildHitlResponseDictationSessionUpdate,
  buildNoteDictationSessionUpdate,
  buildScreenAssistantSessionUpdate,
  buildSmartCaptureSessionUpdate,
  buildWorkspacePromptDictationSessionUpdate,
} from './sessionUpdates'

test.each([
  ['capture', buildSmartCaptureSessionUpdate, 11, 'needsClarification', true],
  ['screen', buildScreenAssistantSessionUpdate, 12, 'createScreenItemsBatch', false],
  ['note', buildNoteDictationSessionUpdate, 1, 'setNoteText', false],
  ['project', buildWorkspacePromptDictationSessionUpdate, 1, 'setWorkspacePrompt', false],
  ['assistant', buildAssistantPromptDictationSessionUpdate, 1, 'setAssistantPrompt', false],
  ['agent', buildHitlResponseDictationSessionUpdate, 1, 'setHitlResponse', false],
  ['task form', buildTaskDraftSessionUpdate, 2, 'clearTaskFields', false],
  ['event form', buildEventDraftSessionUpdate, 2, 'clearEventFields', false],
])('%s', (mode, build, toolCount, lastTool, answersAtPauses) => {
  const {event_id: id, session} = build()
  expect(id).toMatch(/^event_session_update_[\da-f]+$/)
  expect(build('es').event_id).not.toBe(id)
  expect(session.tools).toHaveLength(toolCount)
  expect(session.tools.at(-1)?.name).toBe(lastTool)
  const {input, output} = session.audio
  expect(input.transcription.language).toBe('ru')
  expect(build('es').session.audio.input.transcription.language).toBe('es')
  expect(input.turn_detection.create_response).toBe(answersAtPauses)
  const speaks = mode === 'screen'
  expect(session.output_modalities).toEqual([speaks ? 'audio' : 'text'])
  expect(output).toEqual(speaks ? {voice: 'marin'} : undefined)
})

const workspaces = [
  {id: 'boat', name: 'Boat', members: [{userId: 'anna', user: {firstName: ' Anna'}}]},
  {id: 'nameless', members: [{userId: 'anna'}, {userId: 'ben'}, {}]},
] as Workspace[]
const agents = [{id: 'scout', name: 'Scout'}] as AiAgent[]

/** Returns the schema of a field of `createTask`. */
function taskField(update: ReturnType<typeof buildSmartCaptureSessionUpdate>, name: string) {
  const schema = update.session.tools.find(tool => tool.name === 'createTask')?.parameters
  return schema?.properties?.[name] as JsonSchema
}

test('the tools accept only IDs from the account', () => {
  const known = buildSmartCaptureSessionUpdate('en', {workspaces, agents})
  expect(taskField(known, 'workspaceId').enum).toEqual(['boat', 'nameless'])
  expect(taskField(known, 'assigneeId').enum).toEqual(['anna', 'ben'])
  expect(taskField(known, 'assigneeAgentId').enum).toEqual(['scout'])
  const {instructions} = known.session
  expect(instructions).toContain(
    '[{"id":"boat","name":"Boat","members":[{"id":"anna","name":"Anna"}]}]',
  )
  expect(instructions).toContain('[{"id":"scout","name":"Scout"}]')

  const none = buildSmartCaptureSessionUpdate('en')
  for (const name of ['workspaceId', 'assigneeId', 'assigneeAgentId']) {
    expect(taskField(none, name).enum).toBeUndefined()
    expect(taskField(none, name).description).toMatch(/Omit this field\.$/)
  }
})

test('the instructions contain the current drafts, with long notes truncated', () => {
  const note = {id: 'n', title: 'Log', text: 'x'.repeat(1300), content: {type: 'doc', content: []}}
  const {instructions} = buildSmartCaptureSessionUpdate('en', {
    tasks: [{title: 'Nameless'}, {id: 't', title: 'Milk', scheduledAt: null}],
    notes: [note as never],
  }).session
  const drafts = [
    {draftId: 't', type: 'task', title: 'Milk', scheduledAt: null},
    {draftId: 'n', type: 'note', title: 'Log', text: 'x'.repeat(1200)},
  ]
  expect(instructions).toContain(`Smart Capture drafts:\n${JSON.stringify(drafts)}`)
})

test("the user's wording is kept only if improving is turned off", () => {
  const instructions = (improveWithAi?: boolean) =>
    buildSmartCaptureSessionUpdate('en', {}, improveWithAi).session.instructions
  expect(instructions()).toContain('### WRITING MODE: IMPROVE WITH AI')
  expect(instructions(false)).toContain("### WRITING MODE: KEEP THE SPEAKER'S WORDING")
  expect(instructions(false)).not.toContain('IMPROVE WITH AI')
})

test("a recurrence uses the device's time zone", () => {
  const [setFields] = buildTaskDraftSessionUpdate('en').session.tools
  const [rule] = setFields?.parameters.properties?.recurring?.anyOf ?? []
  expect(rule?.properties?.timezone?.description).toBe('Must be exactly "Europe/Berlin"')
  expect(setFields?.parameters.required).toBeUndefined()
})
