import {isRecord} from '@/auth/api/errors'
import {isNonEmptyString} from '@/data/recurrence/rules'
import {isSmartCaptureToolName} from '../capture/tools'
import type {
  RealtimeToolCallMeta,
  SmartCaptureToolOutput,
  ToolArguments,
  ToolCallHandler,
} from '../capture/types'
import {validateSmartCaptureToolCall} from '../capture/validation'
import {parseJson} from './messages'

export interface ToolCall {
  name: string
  args: ToolArguments
  meta: RealtimeToolCallMeta
}

export function parseRealtimeToolArguments(text: unknown): ToolArguments {
  const values = typeof text === 'string' ? parseJson(text) : null
  return isRecord(values) ? values : {}
}

/** Returns the call's ID. Without one, its item ID or position is used. */
export function getRealtimeToolCallMeta(
  {call_id: callId, id}: ToolArguments,
  index: number,
): RealtimeToolCallMeta {
  const itemId = isNonEmptyString(id) ? id : undefined
  return {
    callId: isNonEmptyString(callId) ? callId : (itemId ?? `smart-capture-call-${index}`),
    itemId,
  }
}

/**
 * Returns a parser for the tool calls of one session. A call may arrive twice, alone and with its
 * response, but is returned only once.
 */
export function createToolCallReader() {
  const handled = new Set<string>()
  return (item: unknown, index: number): ToolCall | null => {
    if (!isRecord(item) || item.type !== 'function_call' || !isNonEmptyString(item.name))
      return null
    const meta = getRealtimeToolCallMeta(item, index)
    if (handled.has(meta.callId)) return null
    handled.add(meta.callId)
    return {name: item.name, args: parseRealtimeToolArguments(item.arguments), meta}
  }
}

const CREATE_TOOLS = ['createTask', 'createEvent', 'createNote']

/**
 * Executes a tool call and returns its output for the model. An invalid call becomes a question to
 * the user.
 */
export function routeToolCall(
  {name, args, meta}: ToolCall,
  onToolCall: ToolCallHandler,
): SmartCaptureToolOutput {
  if (!isSmartCaptureToolName(name)) {
    onToolCall(name, args, meta)
    return {ok: true, applied: true}
  }
  const call = validateSmartCaptureToolCall(name, args)
  if (!call.ok) {
    onToolCall('needsClarification', {question: call.question}, meta)
    return {ok: false, applied: false, error: call.question}
  }
  onToolCall(call.toolName, call.args, meta)
  return {ok: true, applied: true, ...(CREATE_TOOLS.includes(name) && {draftId: meta.callId})}
}
