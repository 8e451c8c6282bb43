import {omitFields} from '@/data/model/changes'
import {findFirstText} from '@/data/replyFields'
import {
  getEventReminderBase,
  getTaskReminderBase,
  moveReminders,
  type ReminderBase,
} from '@/data/recurrence/reminderTimes'
import type {AiAgent, Reminder, Workspace} from '@/data/types'
import {moveToFirstRuleDay} from '@/editors/formRepeat'
import {getTimeRangeTexts, parseTimeRange, moveTimeRangeEndpoint} from '@/editors/pickers/timeRange'
import {timeToMinutes} from '@/i18n/clockTimes'
import {
  type DraftKind,
  getCreationKey,
  getRuleTime,
  getSmartCaptureDraftId,
  normalizeDraftText,
  normalizeNoteDraft,
  normalizeTaskDraft,
  withRuleTime,
  withSmartCaptureDraftId,
} from '@/voice/capture/drafts'
import type {
  SmartCaptureEventDraft,
  SmartCaptureNoteDraft,
  SmartCaptureTaskDraft,
  ToolArguments,
} from '@/voice/capture/types'
import {
  SMART_CAPTURE_RETRY_QUESTION,
  withKnownSmartCaptureTaskAssignment,
} from '@/voice/capture/validation'
import {quickCreateCopy} from './copy'
import {getStart, toEventFields} from './records'
import {getEventDraftDedupeKey, getTaskDraftDedupeKey} from './draftDedupeKey'

export type CreationStatus = 'pending' | 'creating' | 'created' | 'error'

/** A draft with its selection and creation status. */
export interface DetectedDraft<Draft> {
  /** Stays the same when other drafts are removed. */
  key: string
  draft: Draft
  /** Whether the draft will be created. Only tasks can be deselected. */
  isSelected: boolean
  status: CreationStatus | null
}

/** The drafts created by voice input, which aren't saved yet. */
export interface DetectedDrafts {
  tasks: readonly DetectedDraft<SmartCaptureTaskDraft>[]
  events: readonly DetectedDraft<SmartCaptureEventDraft>[]
  notes: readonly DetectedDraft<SmartCaptureNoteDraft>[]
  /** The model's question to the user. */
  clarification: string | null
  /** Number of drafts ever added, used for the keys of drafts without an ID. */
  addedCount: number
}

export const NO_DRAFTS: DetectedDrafts = {
  tasks: [],
  events: [],
  notes: [],
  clarification: null,
  addedCount: 0,
}

const LISTS = {task: 'tasks', event: 'events', note: 'notes'} as const

interface DraftOf {
  task: SmartCaptureTaskDraft
  event: SmartCaptureEventDraft
  note: SmartCaptureNoteDraft
}

type ListOf<Kind extends DraftKind> = readonly DetectedDraft<DraftOf[Kind]>[]

const listOf = <Kind extends DraftKind>(drafts: DetectedDrafts, kind: Kind) =>
  drafts[LISTS[kind]] as ListOf<Kind>

const withList = <Kind extends DraftKind>(
  drafts: DetectedDrafts,
  kind: Kind,
  list: ListOf<Kind>,
): DetectedDrafts => ({...drafts, [LISTS[kind]]: list})

/**
 * Adds a draft unless the list already contains it. Drafts without an ID are compared by content.
 */
function addDraft<Kind extends DraftKind>(
  drafts: DetectedDrafts,
  kind: Kind,
  draft: DraftOf[Kind],
  getDedupeKey?: (draft: DraftOf[Kind]) => string,
): DetectedDrafts {
  const list = listOf(drafts, kind)
  const isSame = (other: DraftOf[Kind]) =>
    draft.id ? other.id === draft.id : getDedupeKey?.(other) === getDedupeKey?.(draft)
  if (list.some(other => isSame(other.draft))) return drafts
  const key = getCreationKey(kind, draft, drafts.addedCount)
  const added = {key, draft, isSelected: true, status: null}
  return {...withList(drafts, kind, [...list, added]), addedCount: drafts.addedCount + 1}
}

/** Updates the draft with this key, or removes it if `change` is missing. */
function updateOrRemoveDraft<Kind extends DraftKind>(
  drafts: DetectedDrafts,
  kind: Kind,
  key: string,
  change?: (draft: DraftOf[Kind]) => DraftOf[Kind],
): DetectedDrafts {
  const list = listOf(drafts, kind)
  const changed = change
    ? list.map(one => (one.key === key ? {...one, draft: change(one.draft)} : one))
    : list.filter(one => one.key !== key)
  return withList(drafts, kind, changed)
}

// Tool calls of the model

export interface Account {
  workspaces: readonly Workspace[]
  agents: readonly AiAgent[]
}

interface Call {
  name: string
  args: ToolArguments
  callId?: string
}

const DRAFT_KIND_OF_TOOL: Partial<Record<string, DraftKind>> = {
  editTask: 'task',
  deleteTask: 'task',
  editEvent: 'event',
  deleteEvent: 'event',
  editNote: 'note',
  appendToNote: 'note',
  deleteNote: 'note',
}

/** A task has one assignee, so a new person or agent replaces the previous one. */
function clearOtherAssignee(patch: ToolArguments): Partial<SmartCaptureTaskDraft> {
  if ('assigneeAgentId' in patch) return {assigneeId: null, assignee: null}
  return 'assigneeId' in patch ? {assigneeAgentId: null, assigneeAgent: null} : {}
}

/** A new start time turns off all-day and moves the end by the same amount. */
function shiftEndWithStart(
  {start, end, allDay}: SmartCaptureEventDraft,
  changes: ToolArguments,
): Partial<SmartCaptureEventDraft> {
  const time = timeToMinutes(changes.start)
  if (time === null) return {}
  if (allDay || timeToMinutes(start) === null) return {allDay: false, end: null}
  if (timeToMinutes(end) === null) return {}
  return {
    end: getTimeRangeTexts(moveTimeRangeEndpoint(parseTimeRange(start, end, true), 'start', time))
      .end,
  }
}

/** When the recurrence is removed, keeps the date and time that only the rule contained. */
const keepStartOfRemovedRule = (task: SmartCaptureTaskDraft, changes: object) =>
  removesRecurrence(task, changes) ? getStart(task) : {}

const keepDayOfRemovedRule = (event: SmartCaptureEventDraft, changes: object) =>
  removesRecurrence(event, changes) ? {date: moveToFirstRuleDay(event.date, event.recurring!)} : {}

const removesRecurrence = ({recurring}: {recurring?: unknown}, changes: {recurring?: unknown}) =>
  Boolean(recurring) && 'recurring' in changes && !changes.recurring

/**
 * For "every day at nine" the model may set the time only in the rule; a timed rule turns off
 * all-day.
 */
function getStartFromRule(
  {start}: SmartCaptureEventDraft,
  changes: ToolArguments,
): Partial<SmartCaptureEventDraft> {
  const time = getRuleTime(changes.recurring)
  const isAllDay = timeToMinutes(start) === null
  return time && isAllDay && !('start' in changes) && !changes.allDay
    ? {start: time, end: null, allDay: false}
    : {}
}

/** Moves reminders with the draft's time, unless the same call set new ones. */
const moveDraftReminders = <Draft extends {reminders?: Reminder[]}>(
  before: Draft,
  after: Draft,
  getBase: (draft: Draft) => ReminderBase,
): Draft =>
  after.reminders && after.reminders === before.reminders
    ? {...after, reminders: moveReminders(after.reminders, getBase(before), getBase(after))}
    : after

function createDraft(
  drafts: DetectedDrafts,
  {name, args, callId}: Call,
  {workspaces, agents}: Account,
): DetectedDrafts {
  if (name === 'createTask') {
    const task = withKnownSmartCaptureTaskAssignment(
      args as unknown as SmartCaptureTaskDraft,
      workspaces,
      agents,
    )
    const draft = withSmartCaptureDraftId(normalizeTaskDraft(task), callId)
    return addDraft(drafts, 'task', draft, getTaskDraftDedupeKey)
  }
  if (name === 'createEvent') {
    const event = args as unknown as SmartCaptureEventDraft
    const draft = withSmartCaptureDraftId({...event, ...getStartFromRule(event, args)}, callId)
    return addDraft(drafts, 'event', draft, getEventDraftDedupeKey)
  }
  if (name === 'createNote') {
    return addDraft(drafts, 'note', withSmartCaptureDraftId(normalizeNoteDraft(args), callId))
  }
  return drafts
}

function changeDraft(
  drafts: DetectedDrafts,
  {name, args}: Call,
  key: string,
  {workspaces, agents}: Account,
): DetectedDrafts {
  switch (name) {
    case 'editTask':
      return updateOrRemoveDraft(drafts, 'task', key, task => {
        // Normalized separately: whether the old date had a time doesn't apply to the new one.
        const changes = normalizeTaskDraft(args)
        const merged = withRuleTime({
          ...task,
          ...keepStartOfRemovedRule(task, changes),
          ...changes,
          ...clearOtherAssignee(args),
        })
        const changed = withKnownSmartCaptureTaskAssignment(merged, workspaces, agents)
        return moveDraftReminders(task, {...task, ...changed}, getTaskReminderBase)
      })
    case 'editEvent':
      return updateOrRemoveDraft(drafts, 'event', key, event => {
        const changed = {
          ...event,
          ...keepDayOfRemovedRule(event, args),
          ...getStartFromRule(event, args),
          ...shiftEndWithStart(event, args),
          ...args,
        }
        return moveDraftReminders(event, changed, one => getEventReminderBase(toEventFields(one)))
      })
    case 'editNote':
      return updateOrRemoveDraft(drafts, 'note', key, note => normalizeNoteDraft(args, note))
    case 'appendToNote':
      return updateOrRemoveDraft(drafts, 'note', key, note =>
        normalizeNoteDraft({text: normalizeDraftText(`${note.text}\n${String(args.text)}`)}, note),
      )
    default:
      return updateOrRemoveDraft(drafts, DRAFT_KIND_OF_TOOL[name]!, key)
  }
}

/** Applies a validated tool call to the drafts. */
export function applySmartCaptureToolCall(
  before: DetectedDrafts,
  {name, args: given, callId}: Call,
  account: Account,
): DetectedDrafts {
  if (name === 'needsClarification') {
    const question = findFirstText(given.question) ?? quickCreateCopy.clarifyWhat
    // The retry question is a fixed Russian text, so show a translated one.
    const isRefusal = question === SMART_CAPTURE_RETRY_QUESTION
    return {...before, clarification: isRefusal ? quickCreateCopy.sayAgain : question}
  }
  if (name === 'appendToNote' && findFirstText(given.text) === null) {
    return {...before, clarification: quickCreateCopy.sayNoteText}
  }
  const drafts = {...before, clarification: null}
  const isWorkspaceKnown = account.workspaces.some(({id}) => id === given.workspaceId)
  const args = omitFields(given, isWorkspaceKnown ? ['draftId'] : ['draftId', 'workspaceId'])
  const kind = DRAFT_KIND_OF_TOOL[name]
  if (!kind) return createDraft(drafts, {name, args, callId}, account)

  const id = getSmartCaptureDraftId(given)
  const target = listOf(drafts, kind).find(({draft}) => draft.id === id)
  if (target) return changeDraft(drafts, {name, args}, target.key, account)
  const {nouns, clarifyTarget} = quickCreateCopy
  return {...drafts, clarification: clarifyTarget(nouns[`${kind}Acc`])}
}

// User actions

export type DraftsAction =
  | {type: 'call'; call: Call; account: Account}
  | {type: 'select'; key: string; isSelected: boolean}
  | {type: 'remove'; kind: DraftKind; key: string}
  | {type: 'editTask'; key: string; values: Partial<SmartCaptureTaskDraft>}
  | {type: 'editEvent'; key: string; values: Partial<SmartCaptureEventDraft>}
  | {type: 'editNote'; key: string; title: string; text?: string}
  /** Sets the status of these drafts to pending and clears all others. */
  | {type: 'begin'; keys: readonly string[]}
  | {type: 'status'; key: string; status: CreationStatus}
  | {type: 'keepFailed'}

const mapAll = (
  drafts: DetectedDrafts,
  change: <Draft>(list: readonly DetectedDraft<Draft>[]) => readonly DetectedDraft<Draft>[],
): DetectedDrafts => ({
  ...drafts,
  tasks: change(drafts.tasks),
  events: change(drafts.events),
  notes: change(drafts.notes),
})

/** Returns the drafts that aren't created yet, which are the ones to persist. */
export const getUncreatedDrafts = (drafts: DetectedDrafts): DetectedDrafts =>
  mapAll(drafts, list =>
    list
      .filter(({status}) => status !== 'creating' && status !== 'created')
      .map(one => ({...one, status: null})),
  )

const setTaskDraftSelected = (drafts: DetectedDrafts, key: string, isSelected: boolean) => ({
  ...drafts,
  tasks: drafts.tasks.map(task => (task.key === key ? {...task, isSelected} : task)),
})

const applyTaskDraftEdit = (
  drafts: DetectedDrafts,
  key: string,
  values: Partial<SmartCaptureTaskDraft>,
) =>
  updateOrRemoveDraft(drafts, 'task', key, task => ({
    ...task,
    ...keepStartOfRemovedRule(task, values),
    ...values,
    id: task.id,
  }))

const applyEventDraftEdit = (
  drafts: DetectedDrafts,
  key: string,
  values: Partial<SmartCaptureEventDraft>,
) =>
  updateOrRemoveDraft(drafts, 'event', key, event => ({
    ...event,
    ...keepDayOfRemovedRule(event, values),
    ...values,
    id: event.id,
  }))

export function draftsReducer(drafts: DetectedDrafts, action: DraftsAction): DetectedDrafts {
  switch (action.type) {
    case 'call':
      return applySmartCaptureToolCall(drafts, action.call, action.account)
    case 'select':
      return setTaskDraftSelected(drafts, action.key, action.isSelected)
    case 'remove':
      return updateOrRemoveDraft(drafts, action.kind, action.key)
    case 'editTask':
      return applyTaskDraftEdit(drafts, action.key, action.values)
    case 'editEvent':
      return applyEventDraftEdit(drafts, action.key, action.values)
    case 'editNote': {
      const {title, text} = action
      return updateOrRemoveDraft(drafts, 'note', action.key, note =>
        normalizeNoteDraft({title, text}, note),
      )
    }
    case 'begin':
      return mapAll(drafts, list =>
        list.map(one => ({...one, status: action.keys.includes(one.key) ? 'pending' : null})),
      )
    case 'status':
      return mapAll(drafts, list =>
        list.map(one => (one.key === action.key ? {...one, status: action.status} : one)),
      )
    case 'keepFailed':
      return mapAll(drafts, list =>
        list.filter(({status}) => status === 'error').map(one => ({...one, isSelected: true})),
      )
  }
}
