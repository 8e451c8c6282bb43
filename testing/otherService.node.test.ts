import type {CalendarEvent, Task} from '@/data/types'
import {createTestService} from '../service/testing'
import {createStoreWorld} from './dataStore'
import {createOtherService} from './otherService'
import {createSessionDevice} from './sessionDevice'
import {flushPromises} from './virtualClock'

const rule = {
  rrule: 'FREQ=DAILY;COUNT=3',
  dtstart: '2025-03-10T11:00:00',
  timezone: 'Europe/Berlin',
  exDates: [],
}

async function start() {
  const world = createStoreWorld({hasOtherReplies: true})
  const phone = world.addDevice(undefined, 1)
  await phone.start()
  await world.clock.advance(5000)
  return {world, phone}
}

test('records of every kind are created, changed and deleted offline, and reach both devices', async () => {
  const {world, phone} = await start()
  const {data} = phone
  const boat = await data.createWorkspace({name: 'Boat'})
  const milk = (await data.createTask({title: 'Milk'})) as Task
  const call = (await data.createEvent({
    title: 'Call',
    date: '2025-03-11',
    start: '11:00',
    end: '12:00',
  })) as CalendarEvent
  const note = await data.createNote({title: 'List', text: 'Nails'})
  await data.createTask({title: 'Swim', scheduledHasTime: true, recurring: rule})
  await world.clock.advance(20_000)

  phone.setOnline(false)
  await data.updateWorkspace({id: data.getCurrentId(boat.id), name: 'Ship'})
  await data.updateTask({id: milk.id, title: 'Oat milk'})
  await data.updateEvent({id: data.getCurrentId(call.id), title: 'Long call'})
  await data.updateNote({id: note.id, title: 'Long list'})
  await world.clock.advance(5000)
  phone.setOnline(true)
  await world.clock.advance(60_000)

  const tablet = world.addDevice(undefined, 2)
  await tablet.start()
  await world.clock.advance(5000)
  for (const device of [phone, tablet]) {
    const {workspaces, tasks, events, notes, error} = device.data
    expect(workspaces.map(({name}) => name)).toEqual(['Ship'])
    expect(tasks.map(({title}) => title).sort()).toEqual(['Oat milk', 'Swim', 'Swim', 'Swim'])
    expect(events.map(({title}) => title)).toEqual(['Long call'])
    expect(notes.map(({title}) => title)).toEqual(['Long list'])
    expect([device.alerts, device.outbox, error]).toEqual([[], [], null])
  }

  await tablet.data.deleteTask(milk.id)
  await tablet.data.deleteNote(note.id)
  await world.clock.advance(20_000)
  expect(phone.data.notes).toEqual([])
  expect(phone.data.tasks.map(({title}) => title)).toEqual(['Swim', 'Swim', 'Swim'])
})

test('a change that is refused without an error message is removed, and the next one is sent', async () => {
  const {world, phone} = await start()
  const milk = (await phone.data.createTask({title: 'Milk'})) as Task
  await world.clock.advance(5000)
  const titles = ['Empty', 'Code', 'List', 'Error', 'Text']
  for (const title of titles) {
    world.control.intercept({method: 'PATCH', path: '/tasks/*', status: 422})
    await phone.data.updateTask({id: milk.id, title})
    await world.clock.advance(2000)
    await phone.data.updateTask({id: milk.id, title: `${title}, corrected`})
    await world.clock.advance(20_000)
  }
  const sent = world.control.requests({method: 'PATCH'}).map(({body}) => (body as Task).title)
  expect(sent).toEqual(titles.flatMap(title => [title, `${title}, corrected`]))
  expect(phone.outbox).toEqual([])
})

test('registration accepts a plain-text response, and sign-in an access token that is only in the header', async () => {
  const {service, control, email, password} = createTestService()
  const session = await createSessionDevice(createOtherService(service)).start()
  const boris = {email: 'boris@example.com', password, name: 'Boris'}
  await session.get().registerWithEmail(boris)
  await session.get().resendEmailVerification(boris.email)
  expect(control.mails({to: boris.email}).length).toBeGreaterThan(0)

  await session.get().loginWithEmail(email, password)
  await flushPromises()
  expect(session.get()).toMatchObject({isAuthenticated: true, user: {email}})
})
