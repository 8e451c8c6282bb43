import {createStoreWorld} from '../../../testing/dataStore'
import {flushPromises} from '../../../testing/virtualClock'
import type {CalendarEvent, RecurringRule, Task} from '../types'

/** Series changed on two devices, and changes interrupted halfway. */

type Kind = 'tasks' | 'events'
type Occurrence = Task & CalendarEvent

const rule: RecurringRule = {
  rrule: 'FREQ=DAILY;COUNT=6',
  dtstart: '2025-03-10T11:00:00',
  timezone: 'Europe/Berlin',
  exDates: [],
}

async function startSeries(kind: Kind, recurrence = rule) {
  const world = createStoreWorld()
  const hours = kind === 'tasks' ? {scheduledHasTime: true} : {start: '11:00', end: '12:00'}
  const {id: seriesId} = world.request<{id: string}>('POST', `/${kind}/series`, {
    title: 'Swim',
    ...hours,
    recurrence,
  })
  const device = world.addDevice()
  await device.start()
  await world.clock.advance(1000)

  const path = `/${kind}/series/${seriesId}`
  const list = () =>
    world.request<Occurrence[]>('GET', `/${kind}/series/occurrences?from=2025-03-01&to=2025-04-01`)
  const timeOf = ({occurrenceAt}: Occurrence) => occurrenceAt!.slice(8, 13)
  const here = () => device.data[kind] as Occurrence[]
  const find = (day: string) => here().find(one => timeOf(one).startsWith(day))!
  const remove = (day: string, scope: 'occurrence' | 'series') =>
    kind === 'tasks'
      ? device.data.deleteTask(find(day).id, {scope})
      : device.data.deleteEvent(find(day).id, {scope})
  const changeSeries = (change: Partial<Occurrence>, opened = find('12')) => {
    const {id, seriesId, occurrenceAt, isVirtual, recurring} = opened
    const whole = {id, seriesId, occurrenceAt, isVirtual, ...change}
    return kind === 'tasks'
      ? device.data.updateTaskSeries(seriesId!, whole as Partial<Task>, recurring!)
      : device.data.updateEventSeries(seriesId!, whole as Partial<CalendarEvent>, recurring!)
  }
  const changeOne = (day: string, change: {title: string}) =>
    kind === 'tasks'
      ? device.data.updateTask({id: find(day).id, ...change})
      : device.data.updateEvent({id: find(day).id, ...change})
  return {
    world,
    device,
    path,
    remove,
    changeSeries,
    changeOne,
    find,
    leftOut: () => list()[0]!.recurring!.exDates!,
    titles: () => new Set(list().map(({title}) => title)),
    times: () => list().map(timeOf),
    timesHere: () => here().map(timeOf).sort(),
  }
}

const kinds: Kind[] = ['tasks', 'events']
const days = ['10', '11', '12', '13', '14', '15']
const at = (hour: string, without: string[] = []) =>
  days.filter(day => !without.includes(day)).map(day => `${day}T${hour}`)
const toHour = (kind: Kind, hour: number): object =>
  kind === 'tasks'
    ? {scheduledAt: `2025-03-12T${hour - 1}:00:00.000Z`, scheduledHasTime: true}
    : {date: '2025-03-12', start: `${hour}:00`, end: `${hour + 1}:00`, allDay: false}
const friday = (kind: Kind): object =>
  kind === 'tasks'
    ? {scheduledAt: '2025-03-14T10:00:00.000Z', scheduledHasTime: true}
    : {date: '2025-03-14', start: '11:00', end: '12:00', allDay: false}

describe.each(kinds)('%s that another device has changed while this one was offline', kind => {
  const elsewhere = {
    'moved to 15:00': {recurrence: {...rule, dtstart: '2025-03-10T15:00:00'}},
    'without the 11th': {recurrence: {...rule, exDates: ['2025-03-11T10:00:00.000Z']}},
  }
  test.each([
    ['renamed', 'moved to 15:00', at('14')],
    ['renamed', 'without the 11th', at('10', ['11'])],
    ['without the 13th', 'moved to 15:00', at('14', ['13'])],
    ['without the 13th', 'without the 11th', at('10', ['11', '13'])],
    ['moved to 18:00', 'moved to 15:00', at('17')],
    ['moved to 18:00', 'without the 11th', at('17', ['11'])],
  ] as const)('%s here, %s there: both stay', async (own, other, expected) => {
    const {world, device, path, remove, changeSeries, times, timesHere, titles, leftOut} =
      await startSeries(kind)
    device.setOnline(false)
    world.request('PATCH', path, elsewhere[other])
    if (own === 'without the 13th') await remove('13', 'occurrence')
    await world.clock.advance(4990)
    device.setOnline(true)
    if (own === 'renamed') await changeSeries({title: 'Row'})
    if (own === 'moved to 18:00') await changeSeries(toHour(kind, 18))
    await world.clock.advance(1000)
    expect(times()).toEqual(expected)
    expect(timesHere()).toEqual(expected)
    // The exclusions contain the exact time of each deleted occurrence.
    const hours = new Set(leftOut().map(at => at.slice(11, 13)))
    expect(hours).toEqual(new Set(expected.length < 6 ? [expected[0]!.slice(-2)] : []))
    expect(titles()).toEqual(new Set([own === 'renamed' ? 'Row' : 'Swim']))
  })

  test('moves to the day chosen last', async () => {
    const weekly = {...rule, rrule: 'FREQ=WEEKLY;BYDAY=WE'}
    const {world, device, path, changeSeries, find, times} = await startSeries(kind, weekly)
    const opened = find('12')
    device.setOnline(false)
    const recurrence = {...weekly, rrule: 'FREQ=WEEKLY;BYDAY=TU', dtstart: '2025-03-11T11:00:00'}
    world.request('PATCH', path, {recurrence})
    device.setOnline(true)
    await changeSeries(friday(kind), opened)
    expect(times()).toEqual(['14T10', '21T10', '28T10'])
  })

  test.each(['request', 'reply'] as const)(
    'moves once, without the 11th: the %s was lost',
    async loses => {
      const {world, path, changeSeries, times} = await startSeries(kind)
      world.control.intercept({method: 'PATCH', path, loses, delayMs: 5000})
      const changing = changeSeries(toHour(kind, 18))
      await world.clock.advance(1000)
      const [{recurring}] = world.request<[Occurrence]>('GET', `/${kind}/series/occurrences`)
      const hour = loses === 'reply' ? '17' : '10'
      const recurrence = {...recurring, exDates: [`2025-03-11T${hour}:00:00.000Z`]}
      world.request('PATCH', path, {recurrence})
      await world.clock.advance(60_000)
      await changing
      expect(times()).toEqual(at('17', ['11']))
    },
  )

  test('keeps another device’s new time when the delete of an occurrence is sent again', async () => {
    const {world, path, remove, times} = await startSeries(kind)
    world.control.intercept({method: 'PATCH', path, loses: 'request', delayMs: 5000})
    await remove('13', 'occurrence')
    await world.clock.advance(6000)
    world.request('PATCH', path, elsewhere['moved to 15:00'])
    await world.clock.advance(60_000)
    expect(times()).toEqual(at('14', ['13']))
  })

  test('isn’t changed if its current rule can’t be fetched', async () => {
    const {world, changeSeries, titles} = await startSeries(kind)
    const path = `/${kind}/series/occurrences`
    world.control.intercept({method: 'GET', path, status: 500, times: 9})
    await expect(changeSeries({title: 'Row'})).rejects.toThrow()
    world.control.reset()
    expect(titles()).toEqual(new Set(['Swim']))
  })
})

test.each(kinds)('%s keep their past occurrences if the same rule is chosen again', async kind => {
  const past = {...rule, dtstart: '2025-03-08T11:00:00'}
  const {changeSeries, times} = await startSeries(kind, past)
  const before = times()
  await changeSeries({title: 'Row', recurring: rule})
  expect(times()).toEqual(before)
})

test.each([
  ['once on a slow connection', 10_000, ['GET', 'PATCH']],
  ['again after the device was suspended', 40_000, ['GET', 'GET', 'PATCH']],
])('a series is fetched before its change, %s', async (_situation, delayMs, expected) => {
  const {world, changeSeries} = await startSeries('tasks')
  world.control.forgetRequests()
  world.control.intercept({method: 'GET', path: '/tasks/series/occurrences', delayMs})
  const changing = changeSeries({title: 'Row'})
  await world.clock.advance(delayMs)
  await changing
  const methods = world.control.requests().map(({method}) => method)
  expect(methods.slice(0, methods.indexOf('PATCH') + 1)).toEqual(expected)
})

describe.each(kinds)('a delete among %s', kind => {
  const scopes = [
    ['occurrence', at('10', ['12'])],
    ['series', []],
  ] as const

  test.each(scopes)(
    'of one %s that was in flight when the app ended is completed',
    async (scope, left) => {
      const {world, device, remove, times, timesHere} = await startSeries(kind)
      await remove('12', scope)
      world.control.intercept({path: `/${kind}/series/**`, loses: 'request', delayMs: 9000})
      await world.clock.advance(6000)
      device.kill()
      expect(times()).toEqual(at('10'))

      device.setOnline(false)
      await device.start()
      expect(timesHere()).toEqual(left)
      device.setOnline(true)
      await world.clock.advance(16_000)
      expect([times(), timesHere()]).toEqual([left, left])
      expect(device.store.core.get().localSeriesTombstones).not.toHaveProperty('unanswered')
      expect(device.alerts).toEqual([])
    },
  )

  test('that is unconfirmed is kept when the series moves to another day', async () => {
    const weekly = {...rule, rrule: 'FREQ=WEEKLY;BYDAY=WE'}
    const {world, device, remove, changeSeries, times} = await startSeries(kind, weekly)
    await remove('19', 'occurrence')
    world.control.intercept({path: `/${kind}/series/**`, loses: 'request', delayMs: 9000})
    await world.clock.advance(6000)
    device.kill()
    device.setOnline(false)
    await device.start()
    device.setOnline(true)
    await changeSeries(friday(kind))
    await world.clock.advance(16_000)
    expect(times()).toEqual(['14T10', '28T10'])
  })

  test.each(scopes)(
    'of one %s that the service refuses is rolled back with an alert',
    async scope => {
      const {world, device, remove, timesHere, path} = await startSeries(kind)
      await remove('12', scope)
      world.control.intercept({path, delayMs: 10_000, status: 500})
      await world.clock.advance(5000)
      device.kill()
      world.control.intercept({path, status: 500, times: 9})
      await device.start()
      await world.clock.advance(1000)
      expect(timesHere()).toEqual(at('10'))
      expect(device.alerts).toHaveLength(1)
    },
  )

  test('that could still be undone when the app ended is rolled back', async () => {
    const {world, device, remove, timesHere} = await startSeries(kind)
    await remove('12', 'series')
    await world.clock.advance(2000)
    device.kill()
    await device.start()
    await world.clock.advance(10_000)
    expect(timesHere()).toEqual(at('10'))
  })

  test('of a series includes remote changes, even if an older list arrives late', async () => {
    const {world, device, path, remove, timesHere} = await startSeries(kind)
    world.control.withholdEvents({event: 'sync:event', times: 9})
    world.request('PATCH', `${path}/occurrences/2025-03-12T10:00:00.000Z`, {title: 'Dive'})
    world.control.intercept({method: 'GET', path: `/${kind}`, delayMs: 9000})
    void (kind === 'tasks' ? device.data.refreshTasks() : device.data.refreshEvents())
    await remove('13', 'series')
    world.control.intercept({method: 'GET', path: `/${kind}`, status: 500, times: 9})
    await world.clock.advance(20_000)
    expect(timesHere()).toEqual([])
  })

  test('of an occurrence that outlived its series is sent', async () => {
    const {world, device, path, remove, timesHere} = await startSeries(kind)
    const {id: workspaceId} = world.request<{id: string}>('POST', '/workspaces', {name: 'Health'})
    world.request('PATCH', path, {workspaceId})
    world.request('PATCH', `${path}/occurrences/2025-03-12T10:00:00.000Z`, {workspaceId: null})
    world.request('DELETE', `/workspaces/${workspaceId}`)
    await world.clock.advance(1000)
    expect(timesHere()).toEqual(['12T10'])
    await remove('12', 'occurrence')
    await world.clock.advance(6000)
    expect(world.request('GET', `/${kind}`)).toEqual([])
    expect(device.alerts).toEqual([])
  })

  test('doesn’t hide a series that another user restores from the trash', async () => {
    const {world, device, timesHere} = await startSeries(kind)
    const isHere = () => timesHere().length > days.length
    world.control.intercept({method: 'POST', path: `/${kind}/series`, delayMs: 8000})
    const made = {title: 'Ski', recurring: {...rule, dtstart: '2025-03-10T17:00:00'}}
    if (kind === 'tasks') await device.data.createTask(made)
    else await device.data.createEvent({...made, date: '2025-03-10', start: '17:00', end: '18:00'})
    await flushPromises()
    expect(isHere()).toBe(true)
    const {id} = (device.data[kind] as Occurrence[]).find(({title}) => title === 'Ski')!
    if (kind === 'tasks') await device.data.deleteTask(id, {scope: 'series'})
    else await device.data.deleteEvent(id, {scope: 'series'})
    await world.clock.advance(15_000)
    expect(isHere()).toBe(false)
    const [gone] = world.request<{id: string}[]>('GET', `/${kind}/trash`)
    world.request('POST', `/${kind}/${gone!.id}/restore`)
    await device.data.refreshAll()
    expect(isHere()).toBe(true)
  })
})

describe.each(kinds)('the opened occurrence among %s with its own title', kind => {
  test.each<[string, object]>([
    ['renamed', {}],
    ['renamed and given another rule', {recurring: {...rule, rrule: 'FREQ=DAILY'}}],
  ])('is also changed when the series is %s', async (_how, change) => {
    const {changeOne, changeSeries, find, titles, device} = await startSeries(kind)
    await changeOne('12', {title: 'Dive'})
    await changeOne('14', {title: 'Jump'})
    await changeSeries({title: 'Row', ...change}, find('12'))
    expect(titles()).toEqual(new Set(['Row', 'Jump']))
    expect(find('12').title).toBe('Row')
    expect(device.alerts).toEqual([])
  })

  test('prevents the change of the series if its own change fails', async () => {
    const {world, changeOne, changeSeries, titles, path} = await startSeries(kind)
    await changeOne('12', {title: 'Dive'})
    world.control.intercept({method: 'PATCH', path: `${path}/occurrences/*`, status: 500})
    await expect(changeSeries({title: 'Row'})).rejects.toThrow()
    expect(titles()).toEqual(new Set(['Swim', 'Dive']))
  })
})

describe.each(kinds)('changes of several occurrences among %s', kind => {
  const path = `/${kind}/series/*/occurrences/*`
  const five = days.slice(0, 5)

  test('run in parallel, even while one is retried', async () => {
    const {world, changeOne, titles} = await startSeries(kind)
    world.control.intercept({method: 'PATCH', path, loses: 'reply', delayMs: 59_000})
    world.control.intercept({method: 'PATCH', path, delayMs: 800, times: 4})
    const done: string[] = []
    const changes = five.map(day => changeOne(day, {title: day}).then(() => done.push(day)))
    await world.clock.advance(800)
    expect(done).toEqual(five.slice(1))
    await world.clock.advance(59_000)
    await Promise.all(changes)
    expect(titles()).toEqual(new Set([...five, 'Swim']))
  })

  test('wait for an earlier change of the whole series, which waits for earlier ones', async () => {
    const {world, changeOne, changeSeries} = await startSeries(kind)
    const patched = () =>
      world.control.requests({method: 'PATCH'}).map(({body}) => (body as {title: string}).title)
    world.control.intercept({method: 'PATCH', path, delayMs: 3000})
    world.control.intercept({method: 'PATCH', path: `/${kind}/series/*`, delayMs: 3000})
    const changes = [
      changeOne('11', {title: 'Dive'}),
      changeSeries({title: 'Row'}),
      changeOne('13', {title: 'Jump'}),
    ]
    await world.clock.advance(2999)
    expect(patched()).toEqual(['Dive'])
    await world.clock.advance(3000)
    expect(patched()).toEqual(['Dive', 'Row'])
    await world.clock.advance(1000)
    await Promise.all(changes)
    expect(patched()).toEqual(['Dive', 'Row', 'Jump'])
  })
})

describe.each(kinds)('a deleted occurrence among %s that can still be restored', kind => {
  const weekly = {...rule, rrule: 'FREQ=WEEKLY;BYDAY=WE'}

  test('stays deleted when the series moves to another day', async () => {
    const {world, device, remove, changeSeries, times, timesHere} = await startSeries(kind, weekly)
    await remove('19', 'occurrence')
    await changeSeries(friday(kind))
    await world.clock.advance(10_000)
    expect(times()).toEqual(['14T10', '28T10'])
    expect(timesHere()).not.toContain('21T10')
    expect(device.alerts).toEqual([])
  })

  test('can be restored after the series is renamed', async () => {
    const {world, device, remove, changeSeries, times, titles} = await startSeries(kind, weekly)
    await remove('19', 'occurrence')
    await changeSeries({title: 'Row'})
    device.store.modules.undo.undoPendingDelete()
    await world.clock.advance(10_000)
    expect(times()).toEqual(['12T10', '19T10', '26T10'])
    expect(titles()).toEqual(new Set(['Row']))
  })

  test('can be restored after another series moves', async () => {
    const {world, device, remove, changeSeries, times} = await startSeries(kind, weekly)
    const title = 'Walk'
    const made = {title, recurring: weekly, scheduledAt: weekly.dtstart, date: '2025-03-12'}
    await (kind === 'tasks' ? device.data.createTask(made) : device.data.createEvent(made))
    await world.clock.advance(1000)
    await remove('19', 'occurrence')
    const other = (device.data[kind] as Occurrence[]).find(one => one.title === title)!
    await changeSeries(friday(kind), other)
    device.store.modules.undo.undoPendingDelete()
    await world.clock.advance(10_000)
    expect(times().filter(time => time === '19T10')).toHaveLength(1)
  })
})

describe.each(kinds)('a changed occurrence among %s more than half a year away', kind => {
  test.each(['at once', 'after a restart'])('is deleted with its own record %s', async when => {
    const monthly = {...rule, rrule: 'FREQ=MONTHLY'}
    const {world, device, path} = await startSeries(kind, monthly)
    const changed = `${path}/occurrences/2026-03-10T10:00:00.000Z`
    const {id} = world.request<{id: string}>('PATCH', changed, {title: 'Dive'})
    await flushPromises()
    await (kind === 'tasks'
      ? device.data.deleteTask(id, {scope: 'occurrence'})
      : device.data.deleteEvent(id, {scope: 'occurrence'}))
    if (when === 'after a restart') {
      world.control.intercept({method: 'PATCH', path, loses: 'request', delayMs: 9000})
      await world.clock.advance(6000)
      device.kill()
      await device.start()
    }
    await world.clock.advance(6000)
    expect(world.control.requests({method: 'DELETE', path: `/${kind}/${id}`})).toHaveLength(1)
    expect((device.data[kind] as Occurrence[]).map(({title}) => title)).not.toContain('Dive')
    expect(device.alerts).toEqual([])
  })
})

describe.each(kinds)('a series among %s created on this device', kind => {
  type Reply = (reply: unknown) => unknown
  const createPath = `/${kind}/series`

  /** The service ignores idempotency keys, and `rewrite` replaces its responses to the create. */
  async function createSeries(
    rewrite: Reply,
    prepare = (_world: World) => {},
    recurring: RecurringRule = rule,
  ) {
    const world = createStoreWorld()
    const device = world.addDevice()
    const {apiFetch} = device.facts
    device.facts.apiFetch = async (path, options) =>
      path === createPath
        ? rewrite(await apiFetch(path, {...options, headers: {}}))
        : apiFetch(path, options)
    await device.start()
    prepare(world)
    await world.clock.advance(1000)
    const made = {title: 'Ski', recurring, scheduledAt: rule.dtstart, date: '2025-03-10'}
    await (kind === 'tasks' ? device.data.createTask(made) : device.data.createEvent(made))
    const list = () => world.request<Occurrence[]>('GET', `/${kind}/series/occurrences`)
    const here = () => device.data[kind] as Occurrence[]
    const countCreates = () => world.control.requests({method: 'POST', path: createPath}).length
    return {world, device, list, here, countCreates}
  }
  type World = ReturnType<typeof createStoreWorld>
  const seriesIds = (items: readonly Occurrence[]) => [...new Set(items.map(one => one.seriesId))]

  test.each<[string, Reply]>([
    ['is empty', () => undefined],
    ['is a text', () => 'OK'],
    ['contains it in an envelope', series => ({series})],
  ])(
    'is created once when the response %s, and can be changed and deleted',
    async (_form, reply) => {
      const {world, device, list, here, countCreates} = await createSeries(reply)
      await world.clock.advance(60_000)
      expect([countCreates(), device.outbox]).toEqual([1, []])
      expect(seriesIds(here())).toEqual(seriesIds(list()))
      const {id} = here()[1]!
      if (kind === 'tasks') await device.data.updateTask({id, title: 'Sled'})
      else await device.data.updateEvent({id, title: 'Sled'})
      expect(list()[1]!.title).toBe('Sled')
      if (kind === 'tasks') await device.data.deleteTask(here()[0]!.id, {scope: 'series'})
      else await device.data.deleteEvent(here()[0]!.id, {scope: 'series'})
      await world.clock.advance(6000)
      expect([list(), here()]).toEqual([[], []])
    },
  )

  test.each([
    ['in another time zone', 'Asia/Tokyo', 200],
    ['when the occurrences can’t be fetched', 'Europe/Berlin', 500],
  ])(
    'is deleted while its create is in flight, without an ID in the response, %s',
    async (_case, timezone, status) => {
      const {world, device, list, here} = await createSeries(
        () => undefined,
        ({control}) => control.intercept({method: 'POST', path: createPath, delayMs: 9000}),
        {...rule, timezone},
      )
      const {id} = here()[0]!
      if (kind === 'tasks') await device.data.deleteTask(id, {scope: 'series'})
      else await device.data.deleteEvent(id, {scope: 'series'})
      const path = `${createPath}/occurrences`
      if (status === 500) world.control.intercept({method: 'GET', path, status, times: 3})
      await world.clock.advance(60_000)
      expect([list(), here()]).toEqual([[], []])
    },
  )

  test('keeps its local occurrences until the service lists them', async () => {
    const {world, device, list, here, countCreates} = await createSeries(
      () => undefined,
      ({control}) => {
        control.withholdEvents({event: 'app:snapshot', times: 9})
        control.intercept({method: 'GET', path: `/${kind}/series/occurrences`, status: 500})
      },
    )
    await world.clock.advance(1000)
    expect(device.outbox).toEqual([])
    expect(here().map(({sync}) => sync?.status)).toEqual(Array(6).fill('synced'))
    await world.clock.advance(15_000)
    expect([seriesIds(here()), here().length]).toEqual([seriesIds(list()), 6])
    expect(countCreates()).toBe(1)
  })

  test.each([
    ['reply', 1],
    ['request', 2],
  ] as const)('exists once after its create lost the %s', async (loses, creates) => {
    const {world, list, here, countCreates} = await createSeries(
      reply => reply,
      ({control}) => control.intercept({method: 'POST', path: createPath, loses}),
    )
    await world.clock.advance(60_000)
    expect(countCreates()).toBe(creates)
    expect([list().length, here().length]).toEqual([6, 6])
    expect(seriesIds(here())).toEqual(seriesIds(list()))
  })

  test('is created beside an older one with the same content', async () => {
    const {world, list} = await createSeries(
      reply => reply,
      ({request, control}) => {
        request('POST', createPath, {title: 'Ski', recurrence: rule})
        control.intercept({method: 'POST', path: createPath, loses: 'request', delayMs: 1000})
      },
    )
    await world.clock.advance(60_000)
    expect(seriesIds(list())).toHaveLength(2)
  })
})
