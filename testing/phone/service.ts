/** The local service with an account that has records of every kind. */
import {randomUUID} from 'node:crypto'
import type {Server} from 'node:http'
import type {AddressInfo} from 'node:net'
import {createAdaptorServer} from '@hono/node-server'
import {completeOnboarding} from '../../service/demoLife/seedDemoAccount'
import {createHttpApp} from '../../service/http'
import {attachSockets} from '../../service/sockets'
import {createTestService, type TestDevice} from '../../service/testing'

/** Returns today's date at this hour, in the phone's time zone. */
function todayAt(hour: number) {
  const moment = new Date()
  moment.setHours(hour, 0, 0, 0)
  return moment.toISOString()
}

function addRecords({request}: TestDevice) {
  const project = request<{id: string}>('POST', '/workspaces', {
    name: 'House',
    icon: 'Folder',
    phases: [{title: 'Kitchen', status: 'current'}],
  })
  const newTask = (title: string, fields: object) => {
    const id = randomUUID()
    request('PUT', `/tasks/${id}`, {title, priority: 'none', updatedAt: null, ...fields})
    return id
  }
  return {
    projectId: project.id,
    taskId: newTask('Buy paint', {
      workspaceId: project.id,
      scheduledAt: todayAt(20),
      scheduledHasTime: true,
    }),
    eventId: request<{id: string}>(
      'POST',
      '/events',
      {
        title: 'Visit the tiler',
        type: 'event',
        date: todayAt(0),
        allDay: true,
        start: '--:--',
        end: '--:--',
        reminders: [],
      },
      {'x-timezone': 'Europe/Berlin'},
    ).id,
    noteId: request<{id: string}>('PUT', `/notes/${randomUUID()}`, {
      title: 'Colours',
      type: 'text',
      noteType: 'text',
      kind: 'custom',
      contentText: 'Green for the door',
      updatedAt: null,
    }).id,
  }
}

export async function startService() {
  const world = createTestService()
  completeOnboarding(world.request)
  const records = addRecords(world)
  const server = createAdaptorServer({fetch: createHttpApp(world.service).fetch}) as Server
  const sockets = attachSockets(world.service, server)
  await new Promise<void>(done => server.listen(0, '127.0.0.1', done))
  return {
    ...world,
    ...records,
    origin: `http://localhost:${(server.address() as AddressInfo).port}`,
    async close() {
      await sockets.close()
      server.closeAllConnections()
      server.close()
      world.service.close()
    },
  }
}

export type PhoneService = Awaited<ReturnType<typeof startService>>
