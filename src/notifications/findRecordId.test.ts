import type {CalendarEvent, Task} from '@/data/types'
import {findRecordId} from './findRecordId'

const SUNDAY = '2025-03-09T08:00:00.000Z'
const NEXT = 'virtual:run:2025-03-16T08:00:00.000Z'

const records = {
  tasks: [
    {id: 'tent', subtasks: [{id: 'pegs'}]},
    {id: 'ticked', seriesId: 'run', occurrenceAt: '2025-03-09T08:00:00Z'},
    {id: NEXT, seriesId: 'run'},
  ] as Task[],
  events: [{id: 'moved', seriesId: 'call', occurrenceAt: SUNDAY}] as CalendarEvent[],
  notes: [],
}

test.each([
  ['a task inside another', 'task', 'pegs', 'pegs'],
  ['an unchanged occurrence', 'task', NEXT, NEXT],
  ['an occurrence that was completed meanwhile', 'task', `virtual:run:${SUNDAY}`, 'ticked'],
  ['an event that was moved meanwhile', 'event', `virtual:call:${SUNDAY}`, 'moved'],
  ['an occurrence of another series', 'task', `virtual:call:${SUNDAY}`, null],
  ['a deleted note', 'note', 'idea', null],
] as const)('%s', (_situation, kind, id, expected) => {
  expect(findRecordId(records, kind, id) ?? null).toBe(expected)
})
