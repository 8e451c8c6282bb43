import {mkdtempSync, rmSync} from 'node:fs'
import {tmpdir} from 'node:os'
import {join} from 'node:path'
import {DatabaseSync} from 'node:sqlite'
import {createTestService, type TestDevice} from '../testing'

type Fields = Record<string, unknown>

const TODAY = Date.parse('2026-03-10T08:00:00.000Z')
const berlin = {'x-timezone': 'Europe/Berlin'}

function startService(startsAt = TODAY, databasePath = ':memory:') {
  let now = startsAt
  const service = createTestService({now: () => now, databasePath})
  return {
    ...service,
    passTime: (ms: number) => void (now += ms),
    /** Signs in a second account and adds it to the workspace. */
    join(workspaceId: string, role: 'editor' | 'viewer', email = `${role}@example.com`) {
      const {inviteUrl} = service.request<{inviteUrl: string}>(
        'POST',
        `/workspace-sharing/access/${workspaceId}/invites`,
        {role},
      )
      const member = service.signIn(email)
      member.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
      return member
    },
  }
}

/** Opens a realtime connection that records its events. */
function connect(service: ReturnType<typeof startService>, device: TestDevice) {
  const received: {event: string; payload: Fields}[] = []
  const {emit} = service.service.connect(device, (event, payload) =>
    received.push({event, payload: payload as Fields}),
  )
  return {
    emit,
    received,
    ask(event: string, payload: unknown) {
      received.length = 0
      emit(event, payload)
      return received[0]!
    },
  }
}

const titles = (records: Fields[]) => records.map(({title}) => title)
const task = (title: string, fields: Fields = {}) => ({title, updatedAt: null, ...fields})

describe('workspaces', () => {
  test('editors can write, viewers only read, and others see nothing', () => {
    const service = startService()
    const {id} = service.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
    service.request('PUT', '/tasks/t1', task('Плитка', {workspaceId: id}))
    const editor = service.join(id, 'editor')
    const viewer = service.join(id, 'viewer')
    const stranger = service.signIn('stranger@example.com')

    editor.request('PATCH', '/tasks/t1', {title: 'Плитка в ванную'})
    editor.request('PUT', '/tasks/t2', task('Краска', {workspaceId: id}))
    expect(titles(viewer.request('GET', '/tasks'))).toEqual(['Плитка в ванную', 'Краска'])
    const attempts: [string, string, unknown][] = [
      ['PATCH', '/tasks/t1', {title: 'x'}],
      ['DELETE', '/tasks/t1', undefined],
      ['PUT', '/tasks/t3', task('x', {workspaceId: id})],
      ['PUT', '/notes/n1', {title: 'x', workspaceId: id, updatedAt: null}],
      ['POST', '/events', {title: 'x', workspaceId: id}],
      ['PATCH', `/workspaces/${id}`, {name: 'x'}],
      ['DELETE', `/workspaces/${id}`, undefined],
    ]
    for (const [method, path, body] of attempts) {
      expect([method, path, viewer.call(method, path, body).status]).toEqual([method, path, 403])
    }
    expect(stranger.request('GET', '/tasks')).toEqual([])
    expect(stranger.call('GET', '/tasks/t1').status).toBe(404)
    expect(stranger.call('PUT', '/tasks/t1', task('mine now')).status).toBe(403)
    expect(stranger.call('PUT', '/tasks/t9', task('x', {workspaceId: id})).status).toBe(404)
  })

  test('a removed member’s devices delete the workspace’s records', () => {
    const service = startService()
    const {id} = service.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
    service.request('PUT', '/tasks/t1', task('Плитка', {workspaceId: id}))
    const editor = service.join(id, 'editor')
    const {cursor} = connect(service, editor).ask('app:join', {}).payload
    service.request('DELETE', `/workspace-sharing/access/${id}/members/${editor.userId}`)
    expect(editor.request('GET', '/tasks')).toEqual([])
    const {changes} = connect(service, editor).ask('app:join', {cursor}).payload
    expect((changes as Fields[]).map(change => [change.entityId, change.tombstone])).toEqual(
      expect.arrayContaining([
        ['t1', true],
        [id, true],
      ]),
    )
  })

  test('a workspace is deleted and restored with its records', () => {
    const {request} = startService()
    const {id} = request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
    request('PUT', '/tasks/t1', task('Плитка', {workspaceId: id}))
    request('PUT', '/tasks/t2', task('Затирка', {workspaceId: id, parentId: 't1'}))
    request('DELETE', `/workspaces/${id}`)
    expect(request('GET', '/tasks')).toEqual([])
    expect(request('GET', '/tasks/trash')).toEqual([])
    expect(request('GET', '/workspaces/trash')).toMatchObject([{id, title: 'Ремонт'}])
    request('POST', `/workspaces/${id}/restore`)
    expect(titles(request('GET', '/tasks'))).toEqual(['Плитка', 'Затирка'])
  })

  test('a deleted account leaves no data behind, except what it shared', () => {
    const folder = mkdtempSync(join(tmpdir(), 'tandeo-records-'))
    const service = startService(TODAY, join(folder, 'service.db'))
    const newProject = (name: string) =>
      service.request<{id: string}>('POST', '/workspaces', {name}).id
    const shared = newProject('Ремонт')
    const former = newProject('Дача')
    const own = newProject('Дневник')
    const editor = service.join(shared, 'editor')
    service.join(former, 'viewer')
    for (const [id, workspaceId] of Object.entries({t1: shared, t2: former, t3: own, t4: null})) {
      service.request('PUT', `/tasks/${id}`, task(id, {workspaceId}))
    }
    service.request('POST', `/workspace-sharing/access/${own}/invites`, {email: 'x@example.com'})

    expect(service.call('DELETE', '/account').status).toBe(400)
    service.request('DELETE', '/account', {confirmation: 'DELETE_ACCOUNT'})
    expect(service.call('GET', '/tasks').status).toBe(401)
    expect(titles(editor.request('GET', '/tasks'))).toEqual(['t1'])
    expect(editor.request('GET', '/workspaces')).toMatchObject([
      {id: shared, userId: editor.userId, members: [{userId: editor.userId, role: 'owner'}]},
    ])

    service.service.close()
    const db = new DatabaseSync(join(folder, 'service.db'))
    const traces = db
      .prepare(`SELECT name FROM sqlite_schema WHERE type = 'table'`)
      .all()
      .filter(({name}) => {
        const rows = JSON.stringify(db.prepare(`SELECT * FROM "${String(name)}"`).all())
        return [service.userId, service.email, own].some(trace => rows.includes(trace))
      })
    db.close()
    rmSync(folder, {recursive: true})
    expect(traces).toEqual([])
  })
})

describe('tasks', () => {
  test.each([
    ['without a date', {}, 'inbox'],
    ['late this evening in Berlin', {scheduledAt: '2026-03-10T22:30:00.000Z'}, 'today'],
    ['after midnight in Berlin', {scheduledAt: '2026-03-10T23:30:00.000Z'}, 'upcoming'],
    ['last week', {scheduledAt: '2026-03-03T10:00:00.000Z'}, 'today'],
    [
      'done, though planned for tomorrow',
      {scheduledAt: '2026-03-11T10:00:00.000Z', completedAt: '2026-03-10T07:00:00.000Z'},
      'completed',
    ],
  ])('the status follows from the dates: %s', (_situation, fields, status) => {
    const {request} = startService()
    const body = task('Позвонить', {...fields, status: 'nonsense'})
    expect(request('PUT', '/tasks/t1', body, berlin)).toMatchObject({id: 't1', status})
  })

  test('subtasks are deleted and restored with their task', () => {
    const {request, call} = startService()
    request('PUT', '/tasks/t1', task('Отпуск'))
    request('PUT', '/tasks/t2', task('Билеты', {parentId: 't1'}))
    request('PUT', '/tasks/t3', task('Места у окна', {parentId: 't2'}))
    request('DELETE', '/tasks/t1')
    expect(request('GET', '/tasks')).toEqual([])
    expect(call('DELETE', '/tasks/t1').status).toBeLessThan(300)
    expect(request('GET', '/tasks/trash')).toHaveLength(1)
    request('POST', '/tasks/t1/restore')
    expect(titles(request('GET', '/tasks'))).toEqual(['Отпуск', 'Билеты', 'Места у окна'])
  })

  test('completing a recurring task creates the next one', () => {
    const {request} = startService()
    const simpleRecurrence = {frequency: 'daily', timezone: 'Europe/Berlin'}
    request(
      'PUT',
      '/tasks/t1',
      task('Полить цветы', {scheduledAt: '2026-03-08T08:00:00.000Z', simpleRecurrence}),
    )
    request('PATCH', '/tasks/t1', {completedAt: '2026-03-10T08:00:00.000Z'})
    expect(request('GET', '/tasks')).toMatchObject([
      {id: 't1', status: 'completed'},
      {scheduledAt: '2026-03-10T08:00:00.000Z', completedAt: null, simpleRecurrence},
    ])
  })
})

describe('notes', () => {
  const note = (text: string, updatedAt: unknown) => ({title: 'Идеи', text, updatedAt})

  test('an edit of an older version is refused, one of the latest is saved', () => {
    const service = startService()
    const phone = service.signIn(service.email, 'phone')
    const {updatedAt: first} = service.request('PUT', '/notes/n1', note('один', null))
    const {updatedAt: second} = service.request('PUT', '/notes/n1', note('два', first))
    expect(second).not.toBe(first)
    expect(phone.call('PUT', '/notes/n1', note('три', first)).status).toBe(409)
    expect(phone.request('PUT', '/notes/n1', note('три', second))).toMatchObject({text: 'три'})
  })
})

describe('events', () => {
  test('clock times are converted from the sender’s time zone to instants', () => {
    const {request} = startService()
    const event = request(
      'POST',
      '/events',
      {title: 'Врач', date: '2026-07-01T07:30:00.000Z', start: '09:30', end: '10:15'},
      berlin,
    )
    expect(event).toMatchObject({
      start: '2026-07-01T07:30:00.000Z',
      end: '2026-07-01T08:15:00.000Z',
    })
    expect(
      request('PATCH', `/events/${event.id as string}`, {start: '11:00'}, berlin),
    ).toMatchObject({
      start: '2026-07-01T09:00:00.000Z',
      end: '2026-07-01T09:45:00.000Z',
    })
  })

  test('an all-day event keeps its date in every time zone, and its length when moved', () => {
    const {request} = startService()
    const zone = (name: string) => ({'x-timezone': name})
    // Midnight in Berlin is the previous day in UTC.
    const trip = {title: 'Поход', date: '2026-07-10T22:00:00.000Z', allDay: true}
    const event = request(
      'POST',
      '/events',
      {...trip, allDayEndDate: '2026-07-13', reminders: [{kind: 'before', offsetMinutes: 60}]},
      berlin,
    )
    expect(event).toMatchObject({
      date: '2026-07-11',
      start: '--:--',
      allDayEndDate: '2026-07-13',
      reminders: [{remindAt: '2026-07-10T21:00:00.000Z'}],
    })
    const path = `/events/${event.id as string}`
    request('PATCH', path, {title: 'Поход в горы'}, zone('America/New_York'))
    expect(request('GET', path)).toMatchObject({date: '2026-07-11', allDayEndDate: '2026-07-13'})
    const moved = request('PATCH', path, {date: '2026-07-14'}, zone('Asia/Tokyo'))
    expect(moved).toMatchObject({date: '2026-07-14', allDayEndDate: '2026-07-16'})
    expect(request('GET', '/events?from=2026-07-16T05:00:00Z', undefined, berlin)).toEqual([])
    expect(request('GET', '/events?from=2026-07-15T05:00:00Z', undefined, berlin)).toHaveLength(1)

    // A timed event becomes all-day, as the app sends it after a spoken correction.
    const remindAt = '2026-07-14T08:45:00.000Z'
    const reminders = [{kind: 'before', offsetMinutes: 15, remindAt}]
    expect(request('PATCH', path, {allDay: true, reminders}, berlin)).toMatchObject({reminders})

    const recurrence = {rrule: 'FREQ=YEARLY', dtstart: '2026-03-12', timezone: 'Europe/Berlin'}
    request('POST', '/events/series', {title: 'День рождения', start: '--:--', recurrence})
    expect(request('GET', '/events/series/occurrences')).toMatchObject([
      {date: '2026-03-12', allDayEndDate: '2026-03-13', occurrenceAt: '2026-03-11T23:00:00.000Z'},
    ])
  })

  test('reminders can be changed individually, and aren’t sent with a record that was created without them', () => {
    const {request} = startService()
    const {id} = request<{id: string}>('POST', '/events', {
      title: 'Врач',
      date: '2026-07-01T07:30:00.000Z',
      start: '07:30',
    })
    const reminder = {kind: 'before', offsetMinutes: 10}
    const added = request('POST', '/events-reminders', {eventId: id, ...reminder})
    const path = `/events-reminders/${added.id as string}`
    request('PATCH', path, {...reminder, offsetMinutes: 30})
    expect(request('GET', `/events-reminders/event/${id}`)).toEqual([
      {...reminder, id: added.id, offsetMinutes: 30, remindAt: '2026-07-01T07:00:00.000Z'},
    ])
    expect(request('GET', `/events/${id}`)).not.toHaveProperty('reminders')
    expect(request('PATCH', `/events/${id}`, {reminders: []})).toHaveProperty('reminders', [])
    expect(request('GET', `/events-reminders/event/${id}`)).toEqual([])
    request('DELETE', path)
  })
})

describe('series', () => {
  const recurrence = {
    rrule: 'FREQ=DAILY;COUNT=6',
    dtstart: '2026-03-27T09:00:00',
    timezone: 'Europe/Berlin',
    exDates: [],
  }
  const week = '?from=2026-03-26T00:00:00.000Z&to=2026-04-03T00:00:00.000Z'
  const hoursOf = (occurrences: Fields[]) =>
    occurrences.map(({occurrenceAt}) => (occurrenceAt as string).slice(5, 16))

  test('a task for tomorrow is upcoming, also for a reader west of the series’ time zone', () => {
    const {request} = startService()
    const once = {...recurrence, rrule: 'FREQ=DAILY;COUNT=1', dtstart: '2026-03-11T00:00:00'}
    request('POST', '/tasks/series', {title: 'Аренда', recurrence: once})
    const there = {'x-timezone': 'America/Los_Angeles'}
    expect(request('GET', '/tasks/series/occurrences', undefined, there)).toMatchObject([
      {scheduledAt: '2026-03-10T23:00:00.000Z', status: 'upcoming'},
    ])
  })

  test('a night shift ends at its clock time, even if the clocks change', () => {
    const {request} = startService()
    const nightly = {...recurrence, rrule: 'FREQ=DAILY;COUNT=2', dtstart: '2026-03-27T22:00:00'}
    const hours = {start: '22:00', end: '06:00'}
    request('POST', '/events/series', {title: 'Дежурство', ...hours, recurrence: nightly})
    expect(request('GET', `/events/series/occurrences${week}`)).toMatchObject([
      {start: '2026-03-27T21:00:00.000Z', end: '2026-03-28T05:00:00.000Z'},
      {start: '2026-03-28T21:00:00.000Z', end: '2026-03-29T04:00:00.000Z'},
    ])
  })

  test('each occurrence is listed once, at the same clock time across a clock change', () => {
    const {request, call} = startService()
    const {id} = request<{id: string}>('POST', '/tasks/series', {title: 'Зарядка', recurrence})
    const expected = [
      '03-27T08:00',
      '03-28T08:00',
      '03-29T07:00',
      '03-30T07:00',
      '03-31T07:00',
      '04-01T07:00',
    ]
    const list = () => request<Fields[]>('GET', `/tasks/series/occurrences${week}`)
    expect(hoursOf(list())).toEqual(expected)

    const path = `/tasks/series/${id}/occurrences/${encodeURIComponent('2026-03-29T07:00:00.000Z')}`
    const stored = request('PATCH', path, {completedAt: '2026-03-29T08:00:00.000Z'})
    expect(stored).toMatchObject({isVirtual: false, seriesId: id, status: 'completed'})
    expect(request('PATCH', path, {title: 'Зарядка во дворе'})).toMatchObject({id: stored.id})
    expect(hoursOf(list())).toEqual(expected)
    expect(list()[2]).toMatchObject({id: stored.id, title: 'Зарядка во дворе'})

    request('DELETE', `/tasks/${stored.id as string}`)
    expect(hoursOf(list())).toEqual(expected.filter(hour => hour !== '03-29T07:00'))
    const tooEarly = `/tasks/series/${id}/occurrences/-271821-04-20T00:00:00Z`
    expect(call('PATCH', tooEarly, {}).status).toBe(400)
  })

  test('subtasks of a changed occurrence are deleted and restored with the series', () => {
    const {request} = startService()
    const recurrence = {
      rrule: 'FREQ=DAILY;COUNT=3',
      dtstart: '2026-03-11T09:00:00',
      timezone: 'Europe/Berlin',
    }
    const {id} = request<{id: string}>('POST', '/tasks/series', {title: 'Зарядка', recurrence})
    const path = `/tasks/series/${id}/occurrences/2026-03-11T08:00:00.000Z`
    const occurrence = request<{id: string}>('PATCH', path, {title: 'Зарядка в парке'})
    request('PUT', '/tasks/t1', task('Найти коврик', {parentId: occurrence.id}))
    request('DELETE', `/tasks/series/${id}`)
    expect(request('GET', '/tasks')).toEqual([])
    request('POST', `/tasks/${id}/restore`)
    expect(titles(request('GET', '/tasks'))).toEqual(['Зарядка в парке', 'Найти коврик'])
  })

  test('an excluded date stays excluded when the series moves to another time', () => {
    const {request, call} = startService()
    const {id} = request<{id: string}>('POST', '/events/series', {
      title: 'Планёрка',
      start: '09:00',
      end: '09:30',
      recurrence,
    })
    request('PATCH', `/events/series/${id}`, {
      start: '10:00',
      end: '10:30',
      recurrence: {
        ...recurrence,
        dtstart: '2026-03-27T10:00:00',
        exDates: ['2026-03-28T08:00:00.000Z'],
      },
    })
    const occurrences = request<Fields[]>('GET', `/events/series/occurrences${week}`)
    expect(hoursOf(occurrences)).toEqual([
      '03-27T09:00',
      '03-29T08:00',
      '03-30T08:00',
      '03-31T08:00',
      '04-01T08:00',
    ])
    expect(occurrences[0]).toMatchObject({end: '2026-03-27T09:30:00.000Z', isVirtual: true})
    request('DELETE', `/events/series/${id}`)
    expect(request('GET', `/events/series/occurrences${week}`)).toEqual([])
    expect(call('DELETE', `/events/series/${id}`).status).toBe(404)
  })

  test('a changed occurrence is back when its series returns to its old time, unless somebody deleted it', () => {
    const {request} = startService()
    const {id} = request<{id: string}>('POST', '/events/series', {title: 'Планёрка', recurrence})
    const path = `/events/series/${id}/occurrences/2026-03-28T08:00:00.000Z`
    const changed = request<{id: string}>('PATCH', path, {title: 'Планёрка у Софии'})
    const list = () => request<Fields[]>('GET', `/events/series/occurrences${week}`)
    const moveTo = (hour: string) => {
      const dtstart = `2026-03-27T${hour}:00:00`
      request('PATCH', `/events/series/${id}`, {recurrence: {...recurrence, dtstart}})
    }
    const before = list()
    moveTo('10')
    expect(list()).toHaveLength(before.length)
    moveTo('09')
    expect(titles(list())).toEqual(titles(before))

    request('DELETE', `/events/${changed.id}`)
    moveTo('10')
    moveTo('09')
    expect(titles(list())).not.toContain('Планёрка у Софии')
  })

  test('an occurrence in another workspace outlives its series’ workspace, and is deleted with the series', () => {
    const {request, call} = startService()
    const workspaceId = request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'}).id
    const series = {title: 'Планёрка', workspaceId, recurrence}
    const {id} = request<{id: string}>('POST', '/events/series', series)
    const path = `/events/series/${id}/occurrences/2026-03-27T08:00:00.000Z`
    const moved = request<{id: string}>('PATCH', path, {workspaceId: null})
    request('DELETE', `/workspaces/${workspaceId}`)
    expect(request('GET', '/events')).toMatchObject([{id: moved.id}])
    request('DELETE', `/events/series/${id}`)
    expect(request('GET', '/events')).toEqual([])
    expect(call('DELETE', `/events/series/${id}`).status).toBe(404)
  })

  test('excluding a date deletes its occurrence, even if it was just completed', () => {
    const {request} = startService()
    const {id} = request<{id: string}>('POST', '/tasks/series', {title: 'Зарядка', recurrence})
    const tick = (day: string) =>
      request('PATCH', `/tasks/series/${id}/occurrences/2026-03-${day}T08:00:00.000Z`, {
        completedAt: '2026-03-26T08:00:00.000Z',
      })
    tick('27')
    tick('28')
    const exDates = ['2026-03-28T08:00:00.000Z']
    request('PATCH', `/tasks/series/${id}`, {recurrence: {...recurrence, exDates}})
    const left = request<Fields[]>('GET', `/tasks/series/occurrences${week}`)
    expect(hoursOf(left).slice(0, 2)).toEqual(['03-27T08:00', '03-29T07:00'])
  })

  test('a changed occurrence still follows the series in unchanged fields', () => {
    const {request} = startService()
    const {id} = request<{id: string}>('POST', '/events/series', {
      title: 'Планёрка',
      start: '09:00',
      end: '09:30',
      recurrence,
    })
    const change = (day: string, fields: Fields) =>
      request('PATCH', `/events/series/${id}/occurrences/2026-03-${day}T08:00:00.000Z`, fields)
    change('27', {})
    change('28', {title: 'Планёрка у Софии'})
    request('PATCH', `/events/series/${id}`, {title: 'Летучка', location: 'Кухня', end: '09:15'})
    const [plain, renamed] = request<Fields[]>('GET', `/events/series/occurrences${week}`)
    const followed = {location: 'Кухня', isVirtual: false}
    expect(plain).toMatchObject({
      ...followed,
      title: 'Летучка',
      end: '2026-03-27T08:15:00.000Z',
    })
    expect(renamed).toMatchObject({
      ...followed,
      title: 'Планёрка у Софии',
      end: '2026-03-28T08:15:00.000Z',
    })
  })
})

describe('synchronization', () => {
  test('a device that was offline gets exactly the changes it missed', () => {
    const service = startService()
    const {request} = service
    request('PUT', '/tasks/t1', task('Старая'))
    const socket = connect(service, service)
    const whole = socket.ask('app:join', {}).payload
    expect(titles(whole.tasks as Fields[])).toEqual(['Старая'])

    request('PUT', '/tasks/t2', task('Новая'))
    request('PATCH', '/tasks/t2', {priority: 'high'})
    request('DELETE', '/tasks/t1')
    const missed = socket.ask('sync:getChanges', {cursor: whole.cursor})
    expect(missed.event).toBe('sync:changes')
    expect(missed.payload.changes).toMatchObject([
      {entityType: 'task', entityId: 't2', payload: {title: 'Новая', priority: 'high'}},
      {entityType: 'task', entityId: 't1', tombstone: true},
    ])
    expect(socket.ask('app:join', {cursor: missed.payload.cursor}).payload.changes).toEqual([])
    // A cursor of another database gets a full snapshot.
    expect(socket.ask('app:join', {cursor: 'elsewhere.3'}).payload.tasks).toHaveLength(1)
  })

  test('a write is pushed to everybody who sees the record, and nobody else', () => {
    const service = startService()
    const {id} = service.request<{id: string}>('POST', '/workspaces', {name: 'Ремонт'})
    const viewer = service.join(id, 'viewer')
    const own = connect(service, service)
    const shared = connect(service, viewer)
    service.request('PUT', '/tasks/t1', task('Личное'))
    service.request('PUT', '/tasks/t2', task('Общее', {workspaceId: id}))
    service.request('PATCH', '/tasks/t2', {workspaceId: null})
    const seen = ({received}: typeof own) =>
      received.map(({payload}) => [payload.entityId, payload.tombstone])
    expect(seen(own)).toEqual([
      ['t1', false],
      ['t2', false],
      ['t2', false],
    ])
    expect(seen(shared)).toEqual([
      ['t2', false],
      ['t2', true],
    ])
  })
})

test('an agent asks about a task without details, and finishes with a note', () => {
  const test = startService()
  const {request, call, passTime, service} = test
  const {id: agentId} = request<{id: string}>('POST', '/ai-agents', {
    name: 'Аналитик',
    instructions: 'Сравнивай варианты',
    avatar: 'tandeo-agent-avatar-01',
  })
  request('PUT', '/tasks/t1', task('Выбрать ноутбук'))
  const assignment = {assigneeType: 'AGENT', assigneeId: agentId}
  expect(call('PATCH', '/tasks/t1', assignment)).toMatchObject({
    status: 403,
    body: {code: 'AI_CONSENT_REQUIRED'},
  })
  request('PATCH', '/users/me', {aiProcessingEnabled: true})
  const {run} = request<{run: {id: string}}>('PATCH', '/tasks/t1', assignment)
  passTime(60_000)
  const waiting = request('GET', `/task-runs/${run.id}`)
  expect(waiting).toMatchObject({status: 'NEEDS_INPUT', requiresInput: true})
  const answer = {
    inputRequestId: waiting.inputRequestId,
    answers: [{questionId: 'goal', selectedOptionId: 'short', text: null}],
    freeResponse: null,
    skippedQuestionIds: [],
  }
  request('POST', `/task-runs/${run.id}/input`, answer)
  expect(call('POST', `/task-runs/${run.id}/input`, answer).status).toBe(409)
  const {received} = connect(test, test)
  passTime(60_000)
  service.tick()
  expect(received).toContainEqual({
    event: 'TASK_RUN_UPDATED',
    payload: {taskRun: expect.objectContaining({id: run.id, status: 'COMPLETED'})},
  })
  const done = request('GET', `/task-runs/${run.id}`)
  expect(done).toMatchObject({status: 'COMPLETED', inputRequestId: null})
  expect(request('GET', '/tasks/t1')).toMatchObject({noteId: done.noteId, currentTaskRunId: null})
  expect(request('GET', `/notes/${done.noteId as string}`)).toMatchObject({
    title: 'Результат: Выбрать ноутбук',
  })
})

test.each([
  ['встречи', ['n2', 'n1', 'n3']],
  ['встреча с Игорем', ['n3', 'n2', 'n1']],
  ['где встретиться с Мариной и Светой', []],
  ['something for the kitchen', ['n4']],
  ['the call with Bob', ['n6']],
])(
  'the search for %j finds inflected words and ranks by matches, then by matches in the title',
  (query, found) => {
    const {request} = startService()
    const {id: workspaceId} = request<{id: string}>('POST', '/workspaces', {name: 'New kitchen'})
    request('PUT', '/notes/n4', {title: 'Tiles', workspaceId, updatedAt: null})
    request('PUT', '/notes/n5', {title: 'Pay for the internet', updatedAt: null})
    request('PUT', '/notes/n6', {title: 'Bob', updatedAt: null})
    request('PUT', '/notes/n1', {title: 'Разное', text: 'Назначить встречу', updatedAt: null})
    request('PUT', '/notes/n2', {title: 'Встреча с Олегом', text: '', updatedAt: null})
    request('PUT', '/notes/n3', {title: 'Звонок Игорю', text: 'Вместо встречи', updatedAt: null})
    const {items} = request<{items: Fields[]}>('POST', '/notes/smart-search', {query})
    expect(items.map(({noteId}) => noteId)).toEqual(found)
  },
)
