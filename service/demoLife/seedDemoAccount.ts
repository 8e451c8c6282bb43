import {importedFields} from '../records/googleCalendar'
import {DAY, toIsoString, MINUTE} from '../records/time'
import * as assistant from './assistant'
import type {ServiceLocale} from '../types'
import type {DemoClock} from './clock'
import * as calendar from './events'
import {documentOf} from './noteBlocks'
import {notes} from './notes'
import {notifications} from './notifications'
import {type FriendKey, demoFriends, type ProjectKey, projects} from './projects'
import {type Localized, localize} from './localize'
import {tasks, taskSeries} from './tasks'

export type Request = <Body = Record<string, unknown>>(
  method: string,
  path: string,
  body?: unknown,
) => Body

export interface DemoUser {
  request: Request
  userId: string
}

interface Created {
  id: string
}

const story = {
  ...assistant,
  ...calendar,
  demoFriends,
  projects,
  notes,
  notifications,
  tasks,
  taskSeries,
}

interface DemoSeedContext {
  email: string
  locale: ServiceLocale
  story: Localized<typeof story>
  request: Request
  clock: DemoClock
  people: Record<FriendKey, DemoUser>
  projectIds: Record<ProjectKey, string>
  /** Task IDs by title. */
  taskIds: Map<string, string>
  newId: () => string
}

const mapValues = <Key extends string, Value, Result>(
  record: Record<Key, Value>,
  change: (value: Value) => Result,
) =>
  Object.fromEntries(
    Object.entries<Value>(record).map(([key, value]) => [key, change(value)]),
  ) as Record<Key, Result>

/** Sends the requests that the account's devices would have sent, each with the clock set to its time. */
export function seedDemoAccount(
  {email, locale, request, clock}: Pick<DemoSeedContext, 'email' | 'locale' | 'request' | 'clock'>,
  signUp: (friend: {name: string; email: string}) => DemoUser,
) {
  completeOnboarding(request)
  const localizedStory = localize(story, locale)
  const people = mapValues(localizedStory.demoFriends, signUp)
  const projectIds = mapValues(localizedStory.projects, project =>
    addProject(project, request, clock, people),
  )
  let idCount = 0
  const start = clock.startedAt.toString(16).padStart(12, '0').slice(-8)
  // All locales are seeded at the same moment, so the ID also contains the locale.
  const variant = ['ru', 'en', 'es'].indexOf(locale)
  const newId = () =>
    `${start}-0000-4000-800${variant}-${(idCount += 1).toString(16).padStart(12, '0')}`
  const context: DemoSeedContext = {
    email,
    locale,
    story: localizedStory,
    request,
    clock,
    people,
    projectIds,
    taskIds: new Map(),
    newId,
  }
  addTasks(context)
  addTaskSeries(context)
  addEvents(context)
  addEventSeries(context)
  addNotes(context)
  addAgentRuns(context)
  addNotifications(context)
  addChats(context)
  addDayPlan(context)
}

/** Completes the onboarding questions and the tutorial. */
export function completeOnboarding(request: Request) {
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
  for (const [step, status] of [
    ['notifications', 'skipped'],
    ['biometrics', 'skipped'],
    ['pin', 'skipped'],
    ['training', 'self_guided'],
  ]) {
    request('PATCH', '/onboarding/first-entry', {version: 1, step, status})
  }
  for (const {key} of request<{steps: {key: string}[]}>('GET', '/onboarding').steps) {
    request('PATCH', `/onboarding/steps/${key}`)
  }
}

function addProject(
  {colors, members = {}, phases, ...project}: DemoSeedContext['story']['projects'][ProjectKey],
  request: Request,
  clock: DemoClock,
  people: DemoSeedContext['people'],
): string {
  const [color, bgColor, borderColor] = colors
  const {id} = request<Created>('POST', '/workspaces', {
    ...project,
    icon: 'Folder',
    visibility: Object.keys(members).length > 0 ? 'Shared' : 'Private',
    color,
    bgColor,
    borderColor,
    phases: phases.map(({weeks, ends, ...phase}) => ({
      ...phase,
      dateType: 'week',
      datePhase: weeks,
      plannedEnd: clock.dayAfter(ends),
      ...(phase.status === 'done' && {completedAt: clock.instantText(`${ends} 18:00`)}),
    })),
  })
  for (const [friend, role] of Object.entries(members)) {
    const {inviteUrl} = request<{inviteUrl: string}>(
      'POST',
      `/workspace-sharing/access/${id}/invites`,
      {role},
    )
    people[friend as FriendKey].request(
      'POST',
      `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`,
    )
  }
  return id
}

const findProjectId = ({projectIds}: DemoSeedContext, project?: ProjectKey) =>
  project ? projectIds[project] : null
const userIdsOf = ({people}: DemoSeedContext, keys: readonly FriendKey[] = []) =>
  keys.map(key => people[key].userId)
const remindersBefore = (minutes?: number) =>
  minutes === undefined ? [] : [{kind: 'before', offsetMinutes: minutes}]

function addTasks(context: DemoSeedContext) {
  const {request, clock, people, story, taskIds, newId} = context
  const {goTo, momentOf, instantText, hasTime} = clock
  for (const [index, task] of story.tasks.entries()) {
    const {title, description, priority, at, deadline, minutes, done, repeats} = task
    const id = newId()
    taskIds.set(title, id)
    const finished = done === undefined ? clock.startedAt : momentOf(done)
    const createdAt =
      Math.min(momentOf(at ?? 0), finished) - (1 + (index % 6)) * DAY + (index % 7) * 47 * MINUTE
    goTo(createdAt)
    const common = {workspaceId: findProjectId(context, task.project), updatedAt: null}
    request('PUT', `/tasks/${id}`, {
      ...common,
      title,
      description,
      priority: priority ?? 'none',
      scheduledAt: instantText(at),
      scheduledHasTime: hasTime(at),
      deadline: instantText(deadline),
      deadlineHasTime: hasTime(deadline),
      durationMinutes: minutes ?? null,
      reminders: remindersBefore(task.remindBefore),
      ...(repeats && {simpleRecurrence: {frequency: repeats, timezone: clock.timeZone}}),
      ...(task.assignee && {assigneeId: people[task.assignee].userId}),
    })
    for (const [place, subtask] of (task.subtasks ?? []).entries()) {
      goTo(createdAt + (place + 1) * MINUTE)
      request('PUT', `/tasks/${newId()}`, {
        ...common,
        title: subtask.replace(/^\+/, ''),
        parentId: id,
        ...(subtask.startsWith('+') && {completedAt: toIsoString(clock.now())}),
      })
    }
    if (done !== undefined) {
      goTo(momentOf(done))
      request('PATCH', `/tasks/${id}`, {completedAt: toIsoString(clock.now())})
    }
  }
}

/** The recurrence of a series that starts on this day, counted from today. */
const createRecurrence = ({clock}: DemoSeedContext, rrule: string, day: string, time: string) => ({
  rrule,
  dtstart: `${clock.dayAfter(Number(day))}T${time}:00`,
  timezone: clock.timeZone,
  exDates: [],
})

function addTaskSeries(context: DemoSeedContext) {
  const {request, clock, story} = context
  for (const {title, project, rrule, starts, minutes, priority} of story.taskSeries) {
    clock.goTo(clock.momentOf(starts) - DAY)
    const [firstDay = '0', time = ''] = starts.split(' ')
    const {id} = request<Created>('POST', '/tasks/series', {
      title,
      priority,
      workspaceId: findProjectId(context, project),
      scheduledHasTime: true,
      durationMinutes: minutes,
      reminders: [],
      recurrence: createRecurrence(context, rrule, firstDay, time),
    })
    for (let day = Number(firstDay); day < 0; day += 1) {
      const moment = clock.momentOf(`${day} ${time}`)
      clock.goTo(moment + 20 * MINUTE)
      request(
        'PATCH',
        `/tasks/series/${id}/occurrences/${encodeURIComponent(toIsoString(moment))}`,
        {
          completedAt: toIsoString(clock.now()),
        },
      )
    }
  }
}

function addEvents(context: DemoSeedContext) {
  const {email, request, clock, story} = context
  request('POST', '/demo/google-calendar', {email})
  let importedCount = 0
  for (const [index, event] of story.events.entries()) {
    const {title, at, type = 'event', days = 1, location, url, description} = event
    const [day = '0', hours] = String(at).split(' ')
    const [start, end] = hours?.split('-') ?? ['--:--', '--:--']
    clock.goTo(clock.momentOf(Math.min(Number(day), 0)) - (1 + (index % 5)) * DAY)
    request('POST', '/events', {
      title,
      type,
      location,
      url,
      description,
      workspaceId: findProjectId(context, event.project),
      attendees: userIdsOf(context, event.attendees),
      date: clock.instantText(hours ? `${day} ${start}` : day),
      start,
      end,
      allDay: !hours,
      ...(!hours && {allDayEndDate: clock.dayAfter(Number(day) + days)}),
      reminders: remindersBefore(event.remindBefore),
      ...(event.isImported && importedFields(importedCount++, email)),
    })
  }
}

function addEventSeries(context: DemoSeedContext) {
  const {request, clock, story} = context
  for (const {rrule, starts, ends, project, attendees, ...series} of story.eventSeries) {
    const [firstDay = '0', start = ''] = starts.split(' ')
    clock.goTo(clock.momentOf(starts) - DAY)
    request('POST', '/events/series', {
      ...series,
      workspaceId: findProjectId(context, project),
      attendees: userIdsOf(context, attendees),
      start,
      end: ends,
      reminders: remindersBefore(10),
      recurrence: createRecurrence(context, rrule, firstDay, start),
    })
  }
}

function addNotes(context: DemoSeedContext) {
  const {request, clock, newId, story} = context
  for (const {title, at, project, pinned = false, blocks} of story.notes) {
    clock.goTo(clock.momentOf(at))
    request('PUT', `/notes/${newId()}`, {
      title,
      pinned,
      kind: 'custom',
      type: 'text',
      noteType: 'text',
      workspaceId: findProjectId(context, project),
      ...documentOf(blocks),
      updatedAt: null,
    })
  }
}

/** An agent finished one task yesterday and asks questions about another one now. */
function addAgentRuns({request, clock, story, taskIds, projectIds}: DemoSeedContext) {
  const [analyst] = Object.values(story.agents).map(agent => {
    clock.goTo(clock.momentOf('-9 12:00'))
    return request<Created>('POST', '/ai-agents', agent).id
  })
  const assign = (title: string) => {
    const {run} = request<{run: Created}>('PATCH', `/tasks/${taskIds.get(title)}`, {
      assigneeType: 'AGENT',
      assigneeId: analyst,
    })
    clock.goTo(clock.now() + 5 * MINUTE)
    return request<{noteId: string}>('GET', `/task-runs/${run.id}`)
  }
  request('POST', `/ai-agents/${analyst}/workspaces/${projectIds.georgia}`)
  clock.goTo(clock.momentOf('-1 20:10'))
  const {noteId} = assign(story.finishedByAgent.task)
  const {updatedAt} = request('GET', `/notes/${noteId}`)
  request('PUT', `/notes/${noteId}`, {...documentOf(story.finishedByAgent.blocks), updatedAt})
  clock.goTo(clock.startedAt - 30 * MINUTE)
  assign(story.taskWithAgentQuestions)
}

function addNotifications({request, clock, story, taskIds}: DemoSeedContext) {
  for (const notification of story.notifications) {
    const {at, type, title, message, isRead} = notification
    clock.goTo(clock.momentOf(at))
    request('POST', '/demo/notifications', {
      type,
      title,
      message,
      isRead,
      ...('task' in notification && {
        sourceType: 'task',
        sourceId: taskIds.get(notification.task),
      }),
    })
  }
}

function addChats({request, clock, story, projectIds}: DemoSeedContext) {
  for (const chat of story.chats) {
    clock.goTo(clock.momentOf(chat.at))
    request('POST', '/demo/chats', {
      title: chat.title,
      messages: chat.messages,
      workspaceId: 'project' in chat ? projectIds[chat.project] : null,
    })
  }
}

function addDayPlan({request, clock, story, taskIds}: DemoSeedContext) {
  clock.goTo(clock.startedAt)
  const {primary, secondary, ...plan} = story.dayPlan
  const toTaskReferences = (titles: readonly string[]) =>
    titles.map(title => ({id: taskIds.get(title)}))
  request('POST', '/ai-plan', {
    ...plan,
    date: clock.today,
    timezone: clock.timeZone,
    tasks: {
      primaryTasks: toTaskReferences(primary),
      secondaryTasks: toTaskReferences(secondary),
      unclearTasks: [],
    },
  })
}
