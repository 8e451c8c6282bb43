/** Operations on reminders and guests, which are sent as whole lists and edited on both devices. */
import type {CalendarEvent, Reminder, Task, Workspace} from '@/data/types'
import {MINUTE_MS} from '@/i18n/units'
import {type Device, GUESTS_PROJECT, type World} from './device'
import {type ConsistencyChecker, getRecordName, type Values} from './consistencyChecker'
import {moveEvent, moveTask} from './planning'
import {getEditableEvents, getEditableTasks, pickRandom, type Random} from './scene'

const GUESTS = 12

/** Creates a workspace of the user with members who can be invited to events. */
export function createGuestsProject(world: World) {
  const {id} = world.request<Workspace>('POST', '/workspaces', {
    name: 'Guests',
    goal: GUESTS_PROJECT,
  })
  for (let number = 0; number < GUESTS; number += 1) {
    const path = `/workspace-sharing/access/${id}/invites`
    const {inviteUrl} = world.request<{inviteUrl: string}>('POST', path, {role: 'viewer'})
    const guest = world.signIn(`guest${number}@example.com`)
    guest.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  }
}

type Editable = Task | CalendarEvent

const startOf = (record: Editable) =>
  Date.parse(('scheduledAt' in record ? record.scheduledAt : (record as CalendarEvent).start) ?? '')

interface Edit {
  device: Device
  checker: ConsistencyChecker
  random: Random
  kind: 'task' | 'event'
  record: Editable
}

export async function addReminder({device, checker, random, kind, record: given}: Edit) {
  const record = (device.find(kind, given.id) ?? given) as Editable
  const start = startOf(record)
  const offsetMinutes = Number(checker.newValue('').trim())
  const reminder: Reminder =
    start && random() < 0.6
      ? {
          kind: 'before',
          offsetMinutes,
          remindAt: new Date(start - offsetMinutes * MINUTE_MS).toISOString(),
        }
      : {
          kind: 'absolute',
          remindAt: new Date(checker.now() + offsetMinutes * MINUTE_MS).toISOString(),
        }
  const value = reminder.kind === 'before' ? offsetMinutes : reminder.remindAt
  checker.recordChange(device.name, getRecordName(kind, record as unknown as Values), {
    [`reminder ${reminder.kind}`]: value,
  })
  const others = (record.reminders ?? []).filter(one => one.kind !== reminder.kind)
  const change = {id: record.id, reminders: [...others, reminder]}
  await (kind === 'task' ? device.data.updateTask(change) : device.data.updateEvent(change))
  return `reminds of ${record.title} ${reminder.kind} ${value}`
}

/** Each device invites different members, so that a guest identifies the device. */
async function invite({device, checker, random, record}: Edit, place: number) {
  const {attendees = [], workspaceId} = record as CalendarEvent
  const members = device.data.workspaces.find(({id}) => id === workspaceId)?.members ?? []
  const free = members.filter(
    ({userId}, at) => at % 2 === place && !(attendees as readonly string[]).includes(userId),
  )
  const guest = pickRandom(free, random)?.userId
  if (!guest) return `finds nobody to invite to ${record.title}`
  checker.recordChange(device.name, getRecordName('event', record as unknown as Values), {
    [`guest ${guest}`]: guest,
  })
  await device.data.updateEvent({id: record.id, attendees: [...attendees, guest]})
  return `invites ${guest} to ${record.title}`
}

/** Changes the reminders or guests of the same record on both devices, or moves it. */
export async function changeSameRemindersOrGuests(
  devices: readonly Device[],
  random: Random,
  checker: ConsistencyChecker,
) {
  const kind = random() < 0.4 ? 'task' : 'event'
  const find = (device: Device): Editable[] =>
    kind === 'task' ? getEditableTasks(device) : getEditableEvents(device)
  const [one, other] = devices.map(find)
  const isGuestEvent = ({workspaceId}: Editable) =>
    devices[0]!.data.workspaces.some(({id, goal}) => id === workspaceId && goal === GUESTS_PROJECT)
  const common = one!.filter(({id}) => other!.some(record => record.id === id))
  const guestEvents = common.filter(isGuestEvent)
  const target = pickRandom(guestEvents.length > 0 ? guestEvents : common, random)
  if (!target) return 'have nothing in common'
  const done: string[] = []
  for (const [place, device] of devices.entries()) {
    const record = find(device).find(({id}) => id === target.id)!
    const edit = {device, checker, random, kind, record} as const
    const chance = random()
    if (chance < 0.35) done.push(await addReminder(edit))
    else if (kind === 'event' && isGuestEvent(record) && chance < 0.7)
      done.push(await invite(edit, place))
    else if (kind === 'task') done.push(await moveTask(edit, record as Task))
    else done.push(await moveEvent(edit, record as CalendarEvent))
  }
  return done.join(', ')
}
