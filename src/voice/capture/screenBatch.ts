import {isRecord} from '@/auth/api/errors'
import {objectSchema, functionTool} from './schemas'
import type {
  RealtimeToolCallMeta,
  SmartCaptureToolDefinition,
  SmartCaptureToolOutput,
  ToolArguments,
  ToolCallHandler,
} from './types'
import {validateSmartCaptureToolCall} from './validation'

export const SCREEN_ASSISTANT_BATCH_TOOL_NAME = 'createScreenItemsBatch'

const CREATE_TOOLS = {tasks: 'createTask', events: 'createEvent', notes: 'createNote'} as const
type BatchKind = keyof typeof CREATE_TOOLS
const KINDS = Object.keys(CREATE_TOOLS) as BatchKind[]

interface ScreenBatchOutput extends SmartCaptureToolOutput {
  counts: Record<BatchKind, number>
  draftIds: Record<BatchKind, string[]>
}

/** Builds the tool that creates all items requested from the screen in one call. */
export function buildScreenAssistantBatchTool(
  tools: readonly SmartCaptureToolDefinition[],
): SmartCaptureToolDefinition {
  const items = KINDS.map(kind => {
    const schema = tools.find(({name}) => name === CREATE_TOOLS[kind])?.parameters
    if (!schema) throw new Error(`Missing Smart Capture schema for ${CREATE_TOOLS[kind]}.`)
    return [kind, {type: 'array', items: schema}] as const
  })
  return functionTool(
    SCREEN_ASSISTANT_BATCH_TOOL_NAME,
    'Creates one complete batch of every clearly visible item explicitly requested from the current screen. Include all requested tasks, events, and notes in this single call.',
    objectSchema(Object.fromEntries(items), KINDS),
  )
}

/** Returns the same value for items that differ only in case, spaces or field order. */
function canonicalizeBatchValue(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(canonicalizeBatchValue)
  if (typeof value === 'string') return value.replace(/\s+/g, ' ').trim().toLowerCase()
  if (!isRecord(value)) return value
  const keys = Object.keys(value).sort()
  return Object.fromEntries(keys.map(key => [key, canonicalizeBatchValue(value[key])]))
}

interface BatchItem {
  kind: BatchKind
  args: ToolArguments
  /** 1-based position in the list of its kind. */
  position: number
}

/** Returns the items without duplicates, or an error message. */
function readBatch(args: unknown): BatchItem[] | string {
  if (!isRecord(args) || !Object.keys(args).every(key => KINDS.some(kind => kind === key))) {
    return 'The screen batch is invalid.'
  }
  const items = new Map<string, BatchItem>()
  for (const kind of KINDS) {
    const list = args[kind]
    if (!Array.isArray(list)) return `The ${kind} batch is invalid.`
    for (const [index, item] of list.entries()) {
      const call = validateSmartCaptureToolCall(CREATE_TOOLS[kind], item)
      if (!call.ok) return call.question
      const key = `${call.toolName}:${JSON.stringify(canonicalizeBatchValue(call.args))}`
      if (!items.has(key)) items.set(key, {kind, args: call.args, position: index + 1})
    }
  }
  return items.size > 0 ? [...items.values()] : 'No readable requested items were found on screen.'
}

/** Emits a create call for each item, or none if any item is invalid. */
export function applyScreenAssistantBatch(
  args: unknown,
  {callId, itemId}: Partial<RealtimeToolCallMeta>,
  emit: ToolCallHandler,
): ScreenBatchOutput {
  const counts = {tasks: 0, events: 0, notes: 0}
  const draftIds: ScreenBatchOutput['draftIds'] = {tasks: [], events: [], notes: []}
  const items = readBatch(args)
  if (typeof items === 'string') {
    return {ok: false, applied: false, counts, draftIds, error: items}
  }
  for (const {kind, args: values, position} of items) {
    const id = `${callId || 'screen-batch'}:${CREATE_TOOLS[kind]}:${position}`
    emit(CREATE_TOOLS[kind], values, {callId: id, itemId})
    counts[kind] += 1
    draftIds[kind].push(id)
  }
  return {ok: true, applied: true, counts, draftIds}
}
