import {act, renderHook} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {DataContext, type DataContextValue} from '@/data/context'
import type {CalendarEvent} from '@/data/types'
import {useOpenEventFromRoute} from './useOpenEventFromRoute'

/** A store with one event that can fetch another one from the service. */
function createStore() {
  const listeners = new Set<() => void>()
  const put = (events: CalendarEvent[]) => {
    data = {...data, events}
    listeners.forEach(listener => listener())
  }
  const onService: CalendarEvent = {id: 'far', title: 'Far away'}
  let data = {
    events: [{id: 'lunch', title: 'Lunch'}],
    isLoading: false,
    refreshEvent: async (id: string) => {
      if (id !== onService.id) throw new Error('Not found')
      put([...data.events, onService])
      return onService
    },
  } as unknown as DataContextValue
  return {
    put,
    source: {
      get: () => data,
      subscribe: (listener: () => void) => {
        listeners.add(listener)
        return () => void listeners.delete(listener)
      },
    },
  }
}

async function start(openEventId?: string) {
  const {source, put} = createStore()
  const opened: string[] = []
  const view = await renderHook(
    (params: {openEventId: string | undefined}) =>
      useOpenEventFromRoute({...params, clear: () => {}}, event => void opened.push(event.id)),
    {
      initialProps: {openEventId},
      wrapper: ({children}: {children: ReactNode}) => (
        <DataContext value={source}>{children}</DataContext>
      ),
    },
  )
  const goTo = (next: string | undefined) => view.rerender({openEventId: next})
  return {opened, goTo, put}
}

test('every tap on a notification opens its event, but each only once', async () => {
  const {opened, goTo, put} = await start('lunch')
  // The URL still names the event for a moment after `clear`; updates must not reopen it.
  await act(async () => put([{id: 'lunch', title: 'Late lunch'}]))
  expect(opened).toEqual(['lunch'])
  await goTo(undefined)
  await goTo('lunch')
  expect(opened).toEqual(['lunch', 'lunch'])
})

test('an event missing on the device is fetched first', async () => {
  const {opened} = await start('far')
  expect(opened).toEqual(['far'])
})

test('an event that can’t be fetched opens when it is added to the store', async () => {
  const {opened, put} = await start('new')
  expect(opened).toEqual([])
  await act(async () => put([{id: 'new', title: 'New'}]))
  expect(opened).toEqual(['new'])
})
