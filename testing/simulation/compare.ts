/** Compares the records on a device with those on the service, as text. */
import type {RecordKind, Reminder} from '@/data/types'
import {getEventOccurrencesRangePath, getEventsRangePath} from '@/data/recurrence/events'
import {getTaskOccurrencesRangePath} from '@/data/recurrence/tasks'
import {type Device, flatten, type World} from './device'
import {getRecordName, type Values} from './consistencyChecker'

/** The compared fields as text, by kind and name of the record. */
type View = ReadonlyMap<string, string>

const COMPARED_FIELDS: Record<RecordKind, readonly string[]> = {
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

/** Formats reminders without their IDs, which only the service assigns. */
const timesOf = (reminders: unknown) =>
  ((reminders ?? []) as Reminder[]).map(({kind, remindAt}) => `${kind} ${remindAt}`).join(', ')

function viewOf(lists: Record<RecordKind, readonly unknown[]>): View {
  const view = new Map<string, string>()
  const tasks = new Set((lists.task as Values[]).map(({id}) => id))
  for (const kind of Object.keys(COMPARED_FIELDS) as RecordKind[]) {
    for (const record of lists[kind] as Values[]) {
      // A subtask of a deleted task can be restored with its workspace, and is then a top-level task.
      const parentId = tasks.has(record.parentId) ? record.parentId : null
      const reminders = timesOf(record.reminders)
      const shown = COMPARED_FIELDS[kind].map(
        field => `${field}: ${JSON.stringify({...record, parentId, reminders}[field] || null)}`,
      )
      view.set(`${kind} ${getRecordName(kind, record)}`, shown.join(', '))
    }
  }
  return view
}

export const getDeviceView = ({data}: Device) =>
  viewOf({
    task: flatten(data.tasks),
    note: data.notes,
    event: data.events,
    workspace: data.workspaces,
  })

export function getServiceView({request}: World, now: number) {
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
  for (const [name, serviceValue] of service) {
    const deviceValue = device.get(name)
    if (deviceValue === undefined) differences.push(`lacks ${name} (${serviceValue})`)
    else if (deviceValue !== serviceValue)
      differences.push(`shows ${name} with ${deviceValue} instead of ${serviceValue}`)
  }
  for (const [name, deviceValue] of device) {
    if (!service.has(name)) differences.push(`still shows ${name} (${deviceValue})`)
  }
  return differences
}
