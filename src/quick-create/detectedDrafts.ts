import {omit} from '@/data/model/changes'
import {firstText} from '@/data/replyFields'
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

/** A draft with what the user decided about it and what became of that. */
export interface DetectedDraft<Draft> {
  /** Stays the same when the list gets shorter. */
  key: string
  draft: Draft
  /** Whether it is to be created; only tasks can be left out. */
  isSelected: boolean
  status: CreationStatus | null
}

/** What was made of the user's words so far. Nothing of it is saved. */
export interface DetectedDrafts {
  tasks: readonly DetectedDraft<SmartCaptureTaskDraft>[]
  events: readonly DetectedDraft<SmartCaptureEventDraft>[]
  notes: readonly DetectedDraft<SmartCaptureNoteDraft>[]
  /** A question to the user. */
  clarification: string | null
  /** Drafts ever added, which names those that came without an id. */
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

/** Adds a draft, unless it is there already: by its id or, without one, by what it says. */
function add<Kind extends DraftKind>(
  drafts: DetectedDrafts,
  kind: Kind,
  draft: DraftOf[Kind],
  sign?: (draft: DraftOf[Kind]) => string,
): DetectedDrafts {
  const list = listOf(drafts, kind)
  const isSame = (other: DraftOf[Kind]) =>
    draft.id ? other.id === draft.id : sign?.(other) === sign?.(draft)
  if (list.some(other => isSame(other.draft))) return drafts
  const key = getCreationKey(kind, draft, drafts.addedCount)
  const added = {key, draft, isSelected: true, status: null}
  return {...withList(drafts, kind, [...list, added]), addedCount: drafts.addedCount + 1}
}

/** Changes one draft by its key; without a `change` it goes. */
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

// What the model asks for

export interface Account {
  workspaces: readonly Workspace[]
  agents: readonly AiAgent[]
}

interface Call {
  name: string
  args: ToolArguments
  callId?: string
}

const TARGETS: Partial<Record<string, DraftKind>> = {
  editTask: 'task',
  deleteTask: 'task',
  editEvent: 'event',
  deleteEvent: 'event',
  editNote: 'note',
  appendToNote: 'note',
  deleteNote: 'note',
}

/** Whoever gets a task takes it from whoever had it. */
function clearOtherAssignee(patch: ToolArguments): Partial<SmartCaptureTaskDraft> {
  if ('assigneeAgentId' in patch) return {assigneeId: null, assignee: null}
  return 'assigneeId' in patch ? {assigneeAgentId: null, assigneeAgent: null} : {}
}

/** "At three" ends a whole day and says nothing of the end, which goes along. */
function shiftEndWithStart(
  {start, end, allDay}: SmartCaptureEventDraft,
  said: ToolArguments,
): Partial<SmartCaptureEventDraft> {
  const time = timeToMinutes(said.start)
  if (time === null) return {}
  if (allDay || timeToMinutes(start) === null) return {allDay: false, end: null}
  if (timeToMinutes(end) === null) return {}
  return {
    end: getTimeRangeTexts(moveTimeRangeEndpoint(parseTimeRange(start, end, true), 'start', time))
      .end,
  }
}

/** A repeat that goes leaves the day and the hour that only it has named. */
const startLeftBy = (task: SmartCaptureTaskDraft, said: object) =>
  endsRepeat(task, said) ? getStart(task) : {}

const dayLeftBy = (event: SmartCaptureEventDraft, said: object) =>
  endsRepeat(event, said) ? {date: moveToFirstRuleDay(event.date, event.recurring!)} : {}

const endsRepeat = ({recurring}: {recurring?: unknown}, said: {recurring?: unknown}) =>
  Boolean(recurring) && 'recurring' in said && !said.recurring

/** "Every day at nine" can name the hour of an all-day event only in the rule. */
function startInRule(
  {start}: SmartCaptureEventDraft,
  said: ToolArguments,
): Partial<SmartCaptureEventDraft> {
  const time = getRuleTime(said.recurring)
  const isAllDay = timeToMinutes(start) === null
  return time && isAllDay && !('start' in said) && !said.allDay
    ? {start: time.slice('T'.length, 'T00:00'.length), end: null, allDay: false}
    : {}
}

/** Reminders move with a draft, unless new ones were dictated with its new time. */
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
    return add(drafts, 'task', draft, getTaskDraftDedupeKey)
  }
  if (name === 'createEvent') {
    const draft = withSmartCaptureDraftId(args as unknown as SmartCaptureEventDraft, callId)
    return add(drafts, 'event', draft, getEventDraftDedupeKey)
  }
  if (name === 'createNote') {
    return add(drafts, 'note', withSmartCaptureDraftId(normalizeNoteDraft(args), callId))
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
        // By itself: whether the old date had a time says nothing about the new one.
        const said = normalizeTaskDraft(args)
        const merged = withRuleTime({
          ...task,
          ...startLeftBy(task, said),
          ...said,
          ...clearOtherAssignee(args),
        })
        const changed = withKnownSmartCaptureTaskAssignment(merged, workspaces, agents)
        return moveDraftReminders(task, {...task, ...changed}, getTaskReminderBase)
      })
    case 'editEvent':
      return updateOrRemoveDraft(drafts, 'event', key, event => {
        const changed = {
          ...event,
          ...dayLeftBy(event, args),
          ...startInRule(event, args),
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
      return updateOrRemoveDraft(drafts, TARGETS[name]!, key)
  }
}

/** Carries out a call that keeps to its tool's rules. */
export function applySmartCaptureToolCall(
  before: DetectedDrafts,
  {name, args: given, callId}: Call,
  account: Account,
): DetectedDrafts {
  if (name === 'needsClarification') {
    const question = firstText(given.question) ?? quickCreateCopy.clarifyWhat
    // The model is always told so in Russian.
    const isRefusal = question === SMART_CAPTURE_RETRY_QUESTION
    return {...before, clarification: isRefusal ? quickCreateCopy.sayAgain : question}
  }
  if (name === 'appendToNote' && firstText(given.text) === null) {
    return {...before, clarification: quickCreateCopy.sayNoteText}
  }
  const drafts = {...before, clarification: null}
  const isWorkspaceKnown = account.workspaces.some(({id}) => id === given.workspaceId)
  const args = omit(given, isWorkspaceKnown ? ['draftId'] : ['draftId', 'workspaceId'])
  const kind = TARGETS[name]
  if (!kind) return createDraft(drafts, {name, args, callId}, account)

  const id = getSmartCaptureDraftId(given)
  const target = listOf(drafts, kind).find(({draft}) => draft.id === id)
  if (target) return changeDraft(drafts, {name, args}, target.key, account)
  const {nouns, clarifyTarget} = quickCreateCopy
  return {...drafts, clarification: clarifyTarget(nouns[`${kind}Acc`])}
}

// What the user does

export type DraftsAction =
  | {type: 'reset'}
  | {type: 'call'; call: Call; account: Account}
  | {type: 'select'; key: string; isSelected: boolean}
  | {type: 'remove'; kind: DraftKind; key: string}
  | {type: 'editTask'; key: string; values: Partial<SmartCaptureTaskDraft>}
  | {type: 'editEvent'; key: string; values: Partial<SmartCaptureEventDraft>}
  | {type: 'editNote'; key: string; title: string; text?: string}
  /** Of the drafts with these keys; all others lose theirs. */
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

/** What the store has already can't be lost any more. */
export const getUncreated = (drafts: DetectedDrafts): DetectedDrafts =>
  mapAll(drafts, list =>
    list
      .filter(({status}) => status !== 'creating' && status !== 'created')
      .map(one => ({...one, status: null})),
  )

export function draftsReducer(drafts: DetectedDrafts, action: DraftsAction): DetectedDrafts {
  switch (action.type) {
    case 'reset':
      return NO_DRAFTS
    case 'call':
      return applySmartCaptureToolCall(drafts, action.call, action.account)
    case 'select': {
      const {key, isSelected} = action
      const tasks = drafts.tasks.map(task => (task.key === key ? {...task, isSelected} : task))
      return {...drafts, tasks}
    }
    case 'remove':
      return updateOrRemoveDraft(drafts, action.kind, action.key)
    case 'editTask':
      return updateOrRemoveDraft(drafts, 'task', action.key, task => ({
        ...task,
        ...startLeftBy(task, action.values),
        ...action.values,
        id: task.id,
      }))
    case 'editEvent':
      return updateOrRemoveDraft(drafts, 'event', action.key, event => ({
        ...event,
        ...dayLeftBy(event, action.values),
        ...action.values,
        id: event.id,
      }))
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
