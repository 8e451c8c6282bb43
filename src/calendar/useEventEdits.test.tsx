import {renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {ApiError} from '@/auth/api/errors'
import {DataContext, type DataContextValue} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import type {EventEditorPayload} from '@/editors/types'
import {getDeviceTimeZone} from '@/i18n/locale'
import {useEventEdits} from './useEventEdits'

const lunch: CalendarEvent = {id: 'lunch', title: 'Lunch', date: '2026-03-12', start: '13:00'}
const payload = {
  ...lunch,
  changes: ['title'],
  title: 'Lunch with Anna',
  location: 'Pier',
} as EventEditorPayload

async function renderEdits(fields: Partial<DataContextValue>) {
  const calls: unknown[] = []
  const data = {
    isLoading: false,
    getCurrentId: (id: string) => id,
    createEvent: async (event: object) => void calls.push(['created', event]),
    updateEvent: async (event: object) => void calls.push(['updated', event]),
    ...fields,
  } as unknown as DataContextValue
  const store = {get: () => data, subscribe: () => () => {}}
  const {result} = await renderHook(() => useEventEdits(), {
    wrapper: ({children}: {children: ReactNode}) => (
      <DataContext value={store}>{children}</DataContext>
    ),
  })
  return {edits: result.current, calls}
}

const changed = {
  title: 'Lunch with Anna',
  date: '2026-03-12',
  start: '13:00',
  location: 'Pier',
}

test.each<[string, Partial<DataContextValue>, [string, object], Partial<CalendarEvent>?]>([
  ['updated', {events: [lunch]}, ['updated', {id: 'lunch', title: 'Lunch with Anna'}]],
  [
    'updated if the service has given it another ID',
    {events: [{...lunch, id: 'its own'}], getCurrentId: () => 'its own'},
    ['updated', {id: 'lunch', title: 'Lunch with Anna'}],
  ],
  ['recreated from the whole form if it was deleted meanwhile', {events: []}, ['created', changed]],
  [
    'recreated as a single event if its series was deleted',
    {
      updateEvent: async () => {
        throw new ApiError(404, 'Gone', {message: 'Gone'})
      },
    },
    ['created', {...changed, seriesId: 'lunches'}],
    {seriesId: 'lunches'},
  ],
  [
    'updated while the store is still loading',
    {events: [], isLoading: true},
    ['updated', {id: 'lunch', title: 'Lunch with Anna'}],
  ],
])('a saved event is %s', async (_result, fields, expected, repeat = {}) => {
  const {edits, calls} = await renderEdits(fields)
  await edits.save(lunch, {...payload, ...repeat} as EventEditorPayload)
  expect(calls).toEqual([expected])
})

test('a deleted series is recreated from the form', async () => {
  const {edits, calls} = await renderEdits({
    updateEventSeries: async () => {
      throw new ApiError(404, 'Gone', {message: 'Gone'})
    },
  })
  const recurring = {
    rrule: 'FREQ=DAILY',
    dtstart: '2026-03-01T13:00:00',
    timezone: getDeviceTimeZone(),
  }
  const repeat = {seriesId: 'lunches', occurrenceAt: '2026-03-12T12:00:00.000Z', recurring}
  await edits.saveSeries(lunch, {...payload, ...repeat} as EventEditorPayload)
  expect(calls).toEqual([['created', {...changed, ...repeat}]])
})
