import {createStoreWorld} from '../../../testing/dataStore'
import {setTimeZone} from '../../../testing/timeZone'
import {dataCopy} from '../copy'
import {getEventOccurrencesRangePath, getEventsRangePath} from '../recurrence/events'
import type {CalendarEvent, EventSeriesSummary, Workspace} from '../types'

type World = ReturnType<typeof createStoreWorld>
type Device = ReturnType<World['addDevice']>

async function startDevice() {
  const world = createStoreWorld()
  const device = world.addDevice()
  await device.start()
  return {world, device, undo: device.store.modules.undo}
}

const onService = (world: World) =>
  world.request<CalendarEvent[]>('GET', getEventsRangePath(world.clock.now()))
const titlesHere = (device: Device) => device.data.events.map(({title}) => title)

describe('an event created on this device', () => {
  const race = {title: 'Race', date: '2025-03-10', start: '9:30', end: '11:00'}

  test('is shown at its local time and sent with clock times', async () => {
    const {world, device} = await startDevice()
    device.setOnline(false)
    await device.data.createEvent(race)
    expect(device.data.events).toMatchObject([
      {start: '2025-03-10T08:30:00.000Z', end: '2025-03-10T10:00:00.000Z'},
    ])
    device.setOnline(true)
    await world.clock.advance(15_000)
    expect(world.control.requests({path: '/events', method: 'POST'})).toMatchObject([
      {body: {start: '09:30', end: '11:00'}},
    ])
    expect(onService(world)).toMatchObject([{title: 'Race', start: '2025-03-10T08:30:00.000Z'}])
  })

  const night = {title: 'Night', date: '2025-03-10', start: '23:00', end: '01:00'}
  const evening = {date: '2025-03-11', start: '20:00', end: '21:30', allDay: false}
  const fair = {title: 'Fair', date: '2025-03-10', start: '--:--', end: '--:--', allDay: true}
  test.each([
    ['made', race, undefined, '2025-03-10T08:30:00.000Z', '2025-03-10T10:00:00.000Z'],
    [
      'created with an end after midnight',
      night,
      undefined,
      '2025-03-10T22:00:00.000Z',
      '2025-03-11T00:00:00.000Z',
    ],
    ['created and moved', race, evening, '2025-03-11T19:00:00.000Z', '2025-03-11T20:30:00.000Z'],
    ['created as all-day', fair, undefined, '--:--', '--:--'],
  ])('that was %s offline keeps its time after a change of the time zone', async (...situation) => {
    const [, event, change, start, end] = situation
    const {world, device} = await startDevice()
    const {facts} = device
    const apiFetch: typeof facts.apiFetch = (path, options) =>
      facts.apiFetch(path, {
        ...options,
        headers: {...(options?.headers as object), 'X-Timezone': zone},
      })
    let zone = 'Europe/Berlin'
    device.store.core.setSession({...facts, apiFetch})
    device.setOnline(false)
    const {id} = await device.data.createEvent(event)
    if (change) await device.data.updateEvent({id, ...change})
    zone = 'America/New_York'
    const goBack = setTimeZone(zone)
    try {
      device.setOnline(true)
      await world.clock.advance(16_000)
      const day = event === fair && {date: '2025-03-10', allDayEndDate: '2025-03-11'}
      expect(onService(world)).toMatchObject([{start, end, ...day}])
      expect(device.outbox).toEqual([])
    } finally {
      goBack()
    }
  })

  test("keeps the service's ID if it was deleted meanwhile", async () => {
    const {world, device, undo} = await startDevice()
    world.control.intercept({method: 'POST', path: '/events', delayMs: 1000})
    const {id} = await device.data.createEvent(race)
    await device.data.deleteEvent(id)
    await world.clock.advance(1000)
    undo.undoPendingDelete()
    const [stored] = onService(world)
    expect(device.data.events).toMatchObject([{id: stored!.id, sync: {status: 'synced'}}])

    await device.data.updateEvent({id, title: 'Regatta'})
    await world.clock.advance(15_000)
    expect(onService(world)).toMatchObject([{id: stored!.id, title: 'Regatta'}])
    await device.data.deleteEvent(id)
    await world.clock.advance(5000)
    expect(onService(world)).toEqual([])
    expect(device.data.events).toEqual([])
  })

  test("that was deleted while its editor was open isn't restored by saving", async () => {
    const {device} = await startDevice()
    const {id} = await device.data.createEvent(race)
    await device.data.deleteEvent(id)
    await device.data.updateEvent({id, date: '2025-03-10', start: '12:00'})
    expect(device.data.events).toEqual([])
  })

  test('shows its new workspace after a move', async () => {
    const {device} = await startDevice()
    device.store.core.update({workspaces: [{id: 'w', name: 'Boat'}]})
    device.setOnline(false)
    const {id} = await device.data.createEvent(race)
    await device.data.updateEvent({id, workspaceId: 'w'})
    expect(device.data.events[0]).toMatchObject({workspaceId: 'w', workspace: {name: 'Boat'}})
  })
})

describe('a series', () => {
  const recurring = {
    rrule: 'FREQ=DAILY;COUNT=3',
    dtstart: '2025-03-10T18:00:00',
    timezone: 'Europe/Berlin',
  }
  const training = {title: 'Training', date: '2025-03-10', start: '18:00', end: '19:00', recurring}
  const dayOf = ({occurrenceAt}: CalendarEvent) => Number(occurrenceAt!.slice(8, 10))
  const daysHere = (device: Device) =>
    device.data.events.map(dayOf).sort((one, other) => one - other)
  const daysOn = (world: World) =>
    world
      .request<CalendarEvent[]>('GET', getEventOccurrencesRangePath(world.clock.now()))
      .map(dayOf)
  const occurrence = (device: Device, day: number) =>
    device.data.events.find(event => dayOf(event) === day)!

  async function startWithSeries() {
    const started = await startDevice()
    const series = (await started.device.data.createEvent(training)) as EventSeriesSummary
    await started.world.clock.advance(1000)
    expect(daysHere(started.device)).toEqual([10, 11, 12])
    started.world.control.forgetRequests()
    return {...started, series}
  }

  test('updating an occurrence by series ID and date creates its record', async () => {
    const {world, device} = await startWithSeries()
    const {id, seriesId, occurrenceAt} = occurrence(device, 11)
    const event = await device.data.updateEvent({id, seriesId, occurrenceAt})
    expect(world.control.requests({method: 'PATCH'})).toMatchObject([{body: {}}])
    expect(onService(world)).toMatchObject([{id: event.id}])
    expect(occurrence(device, 11)).toMatchObject({id: event.id, isVirtual: false})
    expect(daysHere(device)).toEqual([10, 11, 12])
  })

  test('the reminders of an occurrence are saved separately, existing ones as updates', async () => {
    const {world, device} = await startWithSeries()
    const {id} = occurrence(device, 11)
    const before = (offsetMinutes: number) => ({kind: 'before' as const, offsetMinutes})
    await device.data.updateEvent({id, reminders: [before(5), {kind: 'after', offsetMinutes: 1}]})
    const event = await device.data.updateEvent({id, reminders: [before(10), before(60)]})
    expect(event.reminders).toMatchObject([
      {...before(10), remindAt: '2025-03-11T16:50:00.000Z'},
      {...before(60), remindAt: '2025-03-11T16:00:00.000Z'},
    ])
    expect(onService(world)[0]!.reminders).toMatchObject([before(10), before(60)])
    const calls = world.control.requests({path: '/events-reminders/**'})
    expect(calls.slice(-4).map(({method}) => method)).toEqual(['GET', 'DELETE', 'PATCH', 'POST'])
  })

  test("a reminder whose response was lost isn't created twice", async () => {
    const {world, device} = await startWithSeries()
    const {id} = occurrence(device, 11)
    world.control.intercept({method: 'POST', path: '/events-reminders', loses: 'reply'})
    const reminders = [{kind: 'before' as const, offsetMinutes: 5}]
    const event = await device.data.updateEvent({id, reminders})
    expect(event.reminders).toMatchObject(reminders)
    expect(world.control.requests({method: 'POST', path: '/events-reminders'})).toHaveLength(1)
  })

  test('the reminders of a moved occurrence are saved with their new times', async () => {
    const {world, device} = await startWithSeries()
    const {id} = occurrence(device, 11)
    await device.data.updateEvent({id, reminders: [{kind: 'before', offsetMinutes: 5}]})
    const moved = {date: '2025-03-11', start: '20:00', end: '21:00'}
    await device.data.updateEvent({id: occurrence(device, 11).id, ...moved})
    const [last] = world.control.requests({path: '/events-reminders/*', method: 'PATCH'}).slice(-1)
    expect(last).toMatchObject({body: {remindAt: '2025-03-11T18:55:00.000Z'}})
  })

  test('an occurrence can have attendees only in a workspace', async () => {
    const {world, device} = await startWithSeries()
    await device.data.updateEvent({id: occurrence(device, 11).id, attendees: ['anna']})
    const [, second] = world.control.requests({method: 'PATCH'})
    expect(second!.body).toEqual({workspaceId: null})
  })

  test('can be updated, and one or all occurrences can be deleted', async () => {
    const {world, device, series, undo} = await startWithSeries()
    const opened = occurrence(device, 10)
    await device.data.deleteEvent(occurrence(device, 11).id, {scope: 'occurrence'})
    expect(daysHere(device)).toEqual([10, 12])
    undo.undoPendingDelete()
    expect(daysHere(device)).toEqual([10, 11, 12])
    await device.data.deleteEvent(occurrence(device, 11).id, {scope: 'occurrence'})
    await world.clock.advance(5000)
    await device.data.updateEventSeries(series.id, {title: 'Rowing'}, opened.recurring!)
    expect(daysOn(world)).toEqual([10, 12])

    device.store.core.update({events: [{...opened, title: 'Rowing'}]})
    await device.data.deleteEvent(opened.id, {scope: 'series'})
    undo.undoPendingDelete()
    expect(titlesHere(device)).toEqual(['Rowing'])
    await device.data.deleteEvent(opened.id, {scope: 'series'})
    await world.clock.advance(5000)
    expect(daysOn(world)).toEqual([])
    expect(device.data.events).toEqual([])
  })

  test('an open occurrence can be saved after its series moved to another time', async () => {
    const {world, device} = await startWithSeries()
    const {id, seriesId, occurrenceAt} = occurrence(device, 11)
    const recurrence = {...recurring, dtstart: '2025-03-10T15:00:00'}
    world.request('PATCH', `/events/series/${seriesId}`, {recurrence})
    await world.clock.advance(1000)
    await device.data.updateEvent({id, seriesId, occurrenceAt, title: 'Rowing'})
    expect(onService(world)).toMatchObject([{title: 'Rowing', start: '2025-03-11T14:00:00.000Z'}])
    expect(daysHere(device)).toEqual([10, 11, 12])
  })

  test('a change of the series keeps changes made on another device', async () => {
    const {world, device, series} = await startWithSeries()
    const {recurring: opened, seriesId} = occurrence(device, 10)
    const recurrence = {...recurring, dtstart: '2025-03-14T15:00:00'}
    const exDates = ['2025-03-15T14:00:00.000Z']
    world.request('PATCH', `/events/series/${seriesId}`, {recurrence: {...recurrence, exDates}})
    await world.clock.advance(1000)
    await device.data.updateEventSeries(series.id, {title: 'Rowing'}, opened!)
    expect(daysOn(world)).toEqual([14, 16])
    const evening = {date: '2025-03-14', start: '20:00', end: '21:00'}
    await device.data.updateEventSeries(series.id, evening, opened!)
    expect(daysOn(world)).toEqual([14, 16])
  })
})

test('invalid operations are rejected before anything changes', async () => {
  const {device} = await startDevice()
  const {core} = device.store
  const shared: Workspace = {
    id: 'w',
    name: 'Boat',
    members: [{userId: core.userId!, role: 'viewer'}],
  }
  const events: CalendarEvent[] = [
    {id: 'e', title: 'Race', workspaceId: 'w'},
    {id: 'virtual', title: 'Training', isVirtual: true},
  ]
  core.update({workspaces: [shared], events})
  const {data} = device
  const {auth, errors, toasts} = dataCopy
  await expect(data.createEvent({workspaceId: 'w'})).rejects.toThrow(auth.viewOnly)
  await expect(data.updateEvent({id: 'e', title: 'Regatta'})).rejects.toThrow(auth.viewOnly)
  await expect(data.deleteEvent('e')).rejects.toThrow(auth.viewOnly)
  await expect(data.updateEvent({id: 'virtual', title: 'Rowing'})).rejects.toThrow(
    errors.eventOccurrenceMissing,
  )
  await data.deleteEvent('virtual')
  expect(device.alerts).toEqual([`${toasts.repeatDeleteUnavailable}: ${toasts.eventRepeatMissing}`])
  const recurring = {rrule: 'FREQ=DAILY', dtstart: '2025-03-10', timezone: ' '}
  await expect(data.createEvent({recurring})).rejects.toThrow(errors.eventRecurringInvalid)
  expect(device.outbox).toEqual([])
  expect(data.events).toHaveLength(2)
})
