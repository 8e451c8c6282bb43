/** The account that a newcomer finds ready to sign in to, in the middle of a life. */
import {existsSync, renameSync, rmSync} from 'node:fs'
import {createService} from './core'
import {agents, chats, dayPlan, finishedByAgent, questionedByAgent} from './demoLife/assistant'
import {events, eventSeries} from './demoLife/events'
import {documentOf} from './demoLife/noteBlocks'
import {notes} from './demoLife/notes'
import {notifications} from './demoLife/notifications'
import {type FriendKey, friends, type ProjectKey, projects} from './demoLife/projects'
import {tasks, taskSeries} from './demoLife/tasks'
import {families} from './families'
import {connectCalendar, importedFields} from './records/googleCalendar'
import {type NewNotification, notify} from './notifications'
import {hashPassword, isPassword} from './passwords'
import {addChat, type NewChat} from './records/chats'
import {addDays, clockTime, DAY, instantOf, isoOf, localDay, MINUTE} from './records/time'
import {randomToken} from './tokens'
import type {Family, Mail, ServiceOptions} from './types'

export const demoAccount = {
  email: 'demo@tandeo.app',
  password: 'tandeo-demo-1',
  name: 'Анна Соколова',
}

type Request = <Body = Record<string, unknown>>(
  method: string,
  path: string,
  body?: unknown,
) => Body

interface Created {
  id: string
}

/** What no device could ask for; only the service that writes the demo knows these addresses. */
const behindTheScenes: Family = {
  routes: [
    {
      method: 'POST',
      path: '/demo/notifications',
      handle(context) {
        const {isRead, ...notification} = context.request.body as NewNotification & {
          isRead: boolean
        }
        notify(context, context.userId, notification, {isRead})
      },
    },
    {
      method: 'POST',
      path: '/demo/chats',
      handle: context => addChat(context, context.request.body as NewChat),
    },
    {
      method: 'POST',
      path: '/demo/google-calendar',
      handle: context => connectCalendar(context, context.userId, demoAccount.email),
    },
    {
      method: 'POST',
      path: '/demo/password',
      isPublic: true,
      handle({db, randomBytes, request}) {
        const {email, password} = request.body as {email: string; password: string}
        const user = db.prepare('SELECT passwordHash FROM users WHERE email = ?').get(email)
        if (isPassword(password, String(user?.passwordHash))) return
        db.prepare('UPDATE users SET passwordHash = ? WHERE email = ?').run(
          hashPassword(password, randomBytes),
          email,
        )
      },
    },
  ],
}

type DemoOptions = Pick<ServiceOptions, 'databasePath' | 'now' | 'randomBytes' | 'origin'> & {
  timeZone?: string
  password?: string
}

/**
 * Lives the account's last weeks through on a clock of its own, so that everything has the age that it
 * should have. Has to end before the service itself opens the database.
 */
export function ensureDemoAccount({databasePath, ...options}: DemoOptions) {
  if (existsSync(databasePath)) {
    writeDemo({...options, databasePath})
    return
  }
  // A start that is broken off must not leave half a life behind.
  const draftPath = `${databasePath}.new`
  for (const ending of ['', '-wal', '-shm']) rmSync(draftPath + ending, {force: true})
  writeDemo({...options, databasePath: draftPath})
  renameSync(draftPath, databasePath)
}

function writeDemo({
  now,
  timeZone = Intl.DateTimeFormat().resolvedOptions().timeZone,
  password = demoAccount.password,
  ...options
}: DemoOptions) {
  const startedAt = now()
  const today = localDay(timeZone, startedAt)
  let clock = startedAt
  const mails: Mail[] = []
  const service = createService(
    {
      ...options,
      now: () => clock,
      accessTokenLifetimeMs: 60 * DAY,
      onMail: mail => void mails.push(mail),
    },
    [...families, behindTheScenes],
  )

  const requestWith =
    (headers: Record<string, string>): Request =>
    <Body>(method: string, path: string, body?: unknown) => {
      const reply = service.handle({
        method,
        path,
        query: new URLSearchParams(),
        headers: {...headers, 'x-locale': 'ru', 'x-timezone': timeZone},
        body,
      })
      if (reply.status >= 400) {
        throw new Error(`${method} ${path}: ${reply.status} ${JSON.stringify(reply.body)}`)
      }
      return reply.body as Body
    }
  const asNobody = requestWith({})

  const dayAfter = (days: number) => addDays(today, days)
  /** "-2 11:00", or a day's midnight. */
  const momentOf = (at: number | string) => {
    const [days = '0', time = '00:00'] = String(at).split(' ')
    return instantOf(timeZone, Date.parse(dayAfter(Number(days))) + clockTime(time)!)
  }
  const hasTime = (at: number | string | undefined) => typeof at === 'string' && at.includes(' ')
  const instantText = (at: number | string | undefined) =>
    at === undefined ? null : isoOf(momentOf(at))
  const goTo = (moment: number) => void (clock = Math.min(moment, startedAt))

  function signUp(account: {name: string; email: string; password: string}): {
    request: Request
    userId: string
  } {
    asNobody('POST', '/auth/register/email', account)
    const link = mails.findLast(({to}) => to === account.email)?.link ?? ''
    const token = URL.parse(link)?.searchParams.get('token')
    const session = asNobody<{accessToken: string; user: Created}>('POST', '/auth/confirm/email', {
      token,
    })
    const request = requestWith({authorization: `Bearer ${session.accessToken}`})
    request('PATCH', '/user-settings', {lang: 'ru', timezone: timeZone})
    return {request, userId: session.user.id}
  }

  function fill(request: Request) {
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
    const accounts = Object.fromEntries(
      Object.entries(friends).map(([key, friend]) => [
        key,
        // Nobody signs in as them.
        signUp({...friend, password: randomToken(options.randomBytes)}),
      ]),
    ) as Record<FriendKey, ReturnType<typeof signUp>>

    const projectIds = Object.fromEntries(
      Object.entries(projects).map(([key, {colors, members = {}, phases, ...project}]) => {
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
            plannedEnd: dayAfter(ends),
            ...(phase.status === 'done' && {completedAt: isoOf(momentOf(`${ends} 18:00`))}),
          })),
        })
        for (const [friend, role] of Object.entries(members)) {
          const {inviteUrl} = request<{inviteUrl: string}>(
            'POST',
            `/workspace-sharing/access/${id}/invites`,
            {role},
          )
          accounts[friend as FriendKey].request(
            'POST',
            `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`,
          )
        }
        return [key, id]
      }),
    ) as Record<ProjectKey, string>
    const workspaceOf = (project?: ProjectKey) => (project ? projectIds[project] : null)
    const userIdsOf = (keys: readonly FriendKey[] = []) => keys.map(key => accounts[key].userId)
    const reminders = (minutes?: number) =>
      minutes === undefined ? [] : [{kind: 'before', offsetMinutes: minutes}]

    const taskIds = new Map<string, string>()
    let idCount = 0
    const newTaskId = () =>
      `${startedAt.toString(16).padStart(12, '0').slice(-8)}-0000-4000-8000-${(idCount += 1)
        .toString(16)
        .padStart(12, '0')}`
    for (const [index, task] of tasks.entries()) {
      const {title, description, priority, at, deadline, minutes, done, repeats} = task
      const id = newTaskId()
      taskIds.set(title, id)
      const planned = Math.min(momentOf(at ?? 0), done === undefined ? startedAt : momentOf(done))
      const madeAt = planned - (1 + (index % 6)) * DAY + (index % 7) * 47 * MINUTE
      goTo(madeAt)
      const common = {workspaceId: workspaceOf(task.project), updatedAt: null}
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
        reminders: reminders(task.remindBefore),
        ...(repeats && {simpleRecurrence: {frequency: repeats, timezone: timeZone}}),
        ...(task.assignee && {assigneeId: accounts[task.assignee].userId}),
      })
      for (const [place, subtask] of (task.subtasks ?? []).entries()) {
        goTo(madeAt + (place + 1) * MINUTE)
        request('PUT', `/tasks/${newTaskId()}`, {
          ...common,
          title: subtask.replace(/^\+/, ''),
          parentId: id,
          ...(subtask.startsWith('+') && {completedAt: isoOf(clock)}),
        })
      }
      if (done !== undefined) {
        goTo(momentOf(done))
        request('PATCH', `/tasks/${id}`, {completedAt: isoOf(clock)})
      }
    }

    for (const {title, project, rrule, starts, minutes, priority} of taskSeries) {
      goTo(momentOf(starts) - DAY)
      const [firstDay = '0', time = ''] = starts.split(' ')
      const {id} = request<Created>('POST', '/tasks/series', {
        title,
        priority,
        workspaceId: workspaceOf(project),
        scheduledHasTime: true,
        durationMinutes: minutes,
        reminders: [],
        recurrence: {
          rrule,
          dtstart: `${dayAfter(Number(firstDay))}T${time}:00`,
          timezone: timeZone,
          exDates: [],
        },
      })
      for (let day = Number(firstDay); day < 0; day += 1) {
        const moment = momentOf(`${day} ${time}`)
        goTo(moment + 20 * MINUTE)
        request('PATCH', `/tasks/series/${id}/occurrences/${encodeURIComponent(isoOf(moment))}`, {
          completedAt: isoOf(clock),
        })
      }
    }

    request('POST', '/demo/google-calendar')
    let importedCount = 0
    for (const [index, event] of events.entries()) {
      const {title, at, type = 'event', days = 1, location, url, description} = event
      const [day = '0', hours] = String(at).split(' ')
      const [start, end] = hours?.split('-') ?? ['--:--', '--:--']
      goTo(momentOf(Math.min(Number(day), 0)) - (1 + (index % 5)) * DAY)
      request('POST', '/events', {
        title,
        type,
        location,
        url,
        description,
        workspaceId: workspaceOf(event.project),
        attendees: userIdsOf(event.attendees),
        date: isoOf(momentOf(hours ? `${day} ${start}` : day)),
        start,
        end,
        allDay: !hours,
        ...(!hours && {allDayEndDate: dayAfter(Number(day) + days)}),
        reminders: reminders(event.remindBefore),
        ...(event.isImported && importedFields(importedCount++, demoAccount.email)),
      })
    }
    for (const {rrule, starts, ends, project, attendees, ...series} of eventSeries) {
      const [firstDay = '0', start = ''] = starts.split(' ')
      goTo(momentOf(starts) - DAY)
      request('POST', '/events/series', {
        ...series,
        workspaceId: workspaceOf(project),
        attendees: userIdsOf(attendees),
        start,
        end: ends,
        reminders: reminders(10),
        recurrence: {
          rrule,
          dtstart: `${dayAfter(Number(firstDay))}T${start}:00`,
          timezone: timeZone,
          exDates: [],
        },
      })
    }

    for (const {title, at, project, pinned = false, blocks} of notes) {
      goTo(momentOf(at))
      request('PUT', `/notes/${newTaskId()}`, {
        title,
        pinned,
        kind: 'custom',
        type: 'text',
        noteType: 'text',
        workspaceId: workspaceOf(project),
        ...documentOf(blocks),
        updatedAt: null,
      })
    }

    const [analyst] = Object.values(agents).map(agent => {
      goTo(momentOf('-9 12:00'))
      return request<Created>('POST', '/ai-agents', agent).id
    })
    const assign = (title: string) => {
      const {run} = request<{run: Created}>('PATCH', `/tasks/${taskIds.get(title)}`, {
        assigneeType: 'AGENT',
        assigneeId: analyst,
      })
      goTo(clock + 5 * MINUTE)
      return request<{noteId: string}>('GET', `/task-runs/${run.id}`)
    }
    request('POST', `/ai-agents/${analyst}/workspaces/${projectIds.georgia}`)
    goTo(momentOf('-1 20:10'))
    const {noteId} = assign(finishedByAgent.task)
    const {updatedAt} = request('GET', `/notes/${noteId}`)
    request('PUT', `/notes/${noteId}`, {...finishedByAgent.note, updatedAt})
    goTo(startedAt - 30 * MINUTE)
    assign(questionedByAgent)

    for (const notification of notifications) {
      const {at, type, title, message, isRead} = notification
      goTo(momentOf(at))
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
    for (const chat of chats) {
      goTo(momentOf(chat.at))
      request('POST', '/demo/chats', {
        title: chat.title,
        messages: chat.messages,
        workspaceId: 'project' in chat ? projectIds[chat.project] : null,
      })
    }

    goTo(startedAt)
    const {primary, secondary, ...plan} = dayPlan
    const chosen = (titles: readonly string[]) => titles.map(title => ({id: taskIds.get(title)}))
    request('POST', '/ai-plan', {
      ...plan,
      date: today,
      timezone: timeZone,
      tasks: {primaryTasks: chosen(primary), secondaryTasks: chosen(secondary), unclearTasks: []},
    })
  }

  try {
    goTo(startedAt - 30 * DAY)
    const {request} = signUp({...demoAccount, password})
    fill(request)
    request('POST', '/auth/logout')
  } catch (error) {
    if (!(error instanceof Error && error.message.includes('/auth/register/email: 409')))
      throw error
    // It's there already; what is printed at the start has to open it.
    asNobody('POST', '/demo/password', {email: demoAccount.email, password})
  } finally {
    service.close()
  }
}
