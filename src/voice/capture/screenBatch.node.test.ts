import {applyScreenAssistantBatch, buildScreenAssistantBatchTool} from './screenBatch'
import {buildSmartCaptureTools} from './tools'
import type {ToolArguments} from './types'
import {SMART_CAPTURE_RETRY_QUESTION} from './validation'

function apply(args: unknown, callId?: string) {
  const emitted: [string, unknown, string][] = []
  const output = applyScreenAssistantBatch(args, {callId}, (name, values, meta) =>
    emitted.push([name, values, meta.callId]),
  )
  return {output, emitted}
}

const NOTHING = {
  counts: {tasks: 0, events: 0, notes: 0},
  draftIds: {tasks: [], events: [], notes: []},
}

test('each item becomes a draft, and duplicates are merged', () => {
  const tasks = [
    {title: 'Buy  Milk'},
    {title: 'buy milk '},
    {title: 'Buy milk', durationMinutes: 5},
  ]
  const notes = [{title: 'Buy milk', text: 'Buy milk'}]
  const {output, emitted} = apply({tasks, events: [], notes}, 'call')
  expect(emitted).toEqual([
    ['createTask', tasks[0], 'call:createTask:1'],
    ['createTask', tasks[2], 'call:createTask:3'],
    ['createNote', notes[0], 'call:createNote:1'],
  ])
  expect(output).toEqual({
    ok: true,
    applied: true,
    counts: {tasks: 2, events: 0, notes: 1},
    draftIds: {
      tasks: ['call:createTask:1', 'call:createTask:3'],
      events: [],
      notes: ['call:createNote:1'],
    },
  })
  expect(apply({tasks, events: [], notes}).emitted[0]?.[2]).toBe('screen-batch:createTask:1')
})

const milk = {title: 'Buy milk'}
test.each<[string, unknown, string]>([
  ['no lists', [milk], 'The screen batch is invalid.'],
  [
    'an additional list',
    {tasks: [], events: [], notes: [], links: []},
    'The screen batch is invalid.',
  ],
  ['a missing list', {tasks: [milk], events: []}, 'The notes batch is invalid.'],
  [
    'nothing to read',
    {tasks: [], events: [], notes: []},
    'No readable requested items were found on screen.',
  ],
  [
    'one wrong item',
    {tasks: [milk, {draftId: 'x', ...milk}], events: [], notes: []},
    SMART_CAPTURE_RETRY_QUESTION,
  ],
])('%s: nothing is created', (_situation, args, error) => {
  const {output, emitted} = apply(args, 'call')
  expect(output).toEqual({ok: false, applied: false, ...NOTHING, error})
  expect(emitted).toEqual([])
})

test('the batch tool uses the schemas of the single-item tools', () => {
  const tools = buildSmartCaptureTools('Europe/Berlin')
  const {parameters} = buildScreenAssistantBatchTool(tools)
  expect(parameters.required).toEqual(['tasks', 'events', 'notes'])
  expect(parameters.properties?.events?.items).toBe(
    tools.find(({name}) => name === 'createEvent')?.parameters,
  )
  expect(() => buildScreenAssistantBatchTool([])).toThrow(
    'Missing Smart Capture schema for createTask.',
  )
  const args: ToolArguments = {tasks: [], events: [], notes: []}
  expect(Object.keys(parameters.properties ?? {})).toEqual(Object.keys(args))
})
