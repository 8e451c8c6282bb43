/** What a device shows and what the service has, as texts that can be compared. */
import type {RecordKind, Reminder} from '@/data/types'
import {getEventOccurrencesRangePath, getEventsRangePath} from '@/data/recurrence/events'
import {getTaskOccurrencesRangePath} from '@/data/recurrence/tasks'
import {type Device, flatten, type World} from './device'
import {nameOf, type Values} from './consistencyChecker'

/** By kind and name of the record. */
type View = ReadonlyMap<string, string>

const SHOWN: Record<RecordKind, readonly string[]> = {
  task: [
    'title',
    'completedAt',
    'workspaceId',
    'parentId',
    'seriesId',
    'priority',
    'scheduledAt',
    'scheduledHasTime',
    'deadline',
    'deadlineHasTime',
    'reminders',
  ],
  note: ['title', 'text', 'workspaceId', 'eventId', 'pinned'],
  event: [
    'title',
    'location',
    'workspaceId',
    'seriesId',
    'date',
    'start',
    'end',
    'allDay',
    'reminders',
    'attendees',
  ],
  workspace: ['id', 'name', 'icon', 'phases'],
}

/** Their ids are given only by the service. */
const timesOf = (reminders: unknown) =>
  ((reminders ?? []) as Reminder[]).map(({kind, remindAt}) => `${kind} ${remindAt}`).join(', ')

function viewOf(lists: Record<RecordKind, readonly unknown[]>): View {
  const view = new Map<string, string>()
  const tasks = new Set((lists.task as Values[]).map(({id}) => id))
  for (const kind of Object.keys(SHOWN) as RecordKind[]) {
    for (const record of lists[kind] as Values[]) {
      // A deleted task's subtask can come back with its project, and then stands by itself.
      const parentId = tasks.has(record.parentId) ? record.parentId : null
      const reminders = timesOf(record.reminders)
      const shown = SHOWN[kind].map(
        field => `${field}: ${JSON.stringify({...record, parentId, reminders}[field] || null)}`,
      )
      view.set(`${kind} ${nameOf(kind, record)}`, shown.join(', '))
    }
  }
  return view
}

export const viewOfDevice = ({data}: Device) =>
  viewOf({
    task: flatten(data.tasks),
    note: data.notes,
    event: data.events,
    workspace: data.workspaces,
  })

export function viewOfService({request}: World, now: number) {
  const list = (path: string) => request<unknown[]>('GET', path)
  return viewOf({
    task: [...list('/tasks'), ...list(getTaskOccurrencesRangePath(now))],
    note: list('/notes'),
    event: [...list(getEventsRangePath(now)), ...list(getEventOccurrencesRangePath(now))],
    workspace: list('/workspaces'),
  })
}

export function compareViews(device: View, service: View): string[] {
  const differences: string[] = []
  for (const [name, there] of service) {
    const here = device.get(name)
    if (here === undefined) differences.push(`lacks ${name} (${there})`)
    else if (here !== there) differences.push(`shows ${name} with ${here} instead of ${there}`)
  }
  for (const [name, here] of device) {
    if (!service.has(name)) differences.push(`still shows ${name} (${here})`)
  }
  return differences
}
