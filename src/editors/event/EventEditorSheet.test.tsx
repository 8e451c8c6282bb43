import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {useState} from 'react'
import {UserFacingError} from '@/auth/api/errors'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import type {CalendarEvent, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import * as alerts from '@/platform/alerts'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import type {EventEditorSheetProps} from './sheetProps'
import {EventEditorSheet} from './EventEditorSheet'

const now = new Date(2026, 2, 11, 10, 7)
const iso = (day: number, hour: number) => new Date(2026, 2, day, hour).toISOString()
const race: CalendarEvent = {
  id: 'race/1',
  title: 'Race',
  date: iso(12, 10),
  start: iso(12, 10),
  end: iso(12, 11),
  reminders: [],
}
const occurrence: CalendarEvent = {
  ...race,
  seriesId: 'series',
  occurrenceAt: iso(12, 10),
  recurring: {rrule: 'FREQ=DAILY', dtstart: '2026-03-01T10:00:00', timezone: 'Europe/Berlin'},
}
const boat: Workspace = {
  id: 'boat',
  name: 'Boat',
  members: ['me', 'anna', 'boris'].map(userId => ({userId, user: {id: userId, name: userId}})),
}

const mockPush = jest.fn()
jest.mock('expo-router', () => ({useRouter: () => ({push: mockPush})}))

const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
const apiFetch = jest.fn()
const onSubmit = jest.fn()
const onClose = jest.fn()

const auth = {apiFetch, user: {id: 'me'}} as unknown as AuthContextValue
const data = {events: [race], notes: []} as unknown as DataContextValue
const store = {get: () => data, subscribe: () => () => {}}

const wait = (ms: number) => act(async () => jest.advanceTimersByTimeAsync(ms))

/** Closes the sheet when it calls `onClose`, like every parent. */
function Host(props: Partial<EventEditorSheetProps>) {
  const [isOpen, setIsOpen] = useState(true)
  return (
    <EventEditorSheet
      visible={isOpen}
      selectedDate={now}
      workspaces={[boat]}
      onClose={() => {
        onClose()
        setIsOpen(false)
      }}
      onSubmit={onSubmit}
      {...props}
    />
  )
}

async function open(props: Partial<EventEditorSheetProps> = {}) {
  await render(
    <ScreenFrame>
      <AuthContext value={auth}>
        <DataContext value={store}>
          <Host {...props} />
        </DataContext>
      </AuthContext>
    </ScreenFrame>,
  )
  await wait(400)
}

const titleField = () => screen.getByLabelText('Title')
const press = (name: string | RegExp) => fireEvent.press(screen.getByRole('button', {name}))
const pressBack = () => fireEvent(screen.getByLabelText(/^(New|Edit) event$/), 'requestClose')
const answer = (text: string) =>
  act(async () => showAlert.mock.lastCall![2]!.find(button => button.text === text)!.onPress?.())
/** Opens the picker of a chip. */
const openChip = async (name: string | RegExp) => {
  await press(name)
  await wait(600)
}

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => {
  jest.useFakeTimers({now})
  jest.clearAllMocks()
  apiFetch.mockResolvedValue([])
  onSubmit.mockResolvedValue(undefined)
  Object.assign(data, {events: [race], notes: []})
})
afterEach(() => jest.useRealTimers())

test('the keyboard’s “done” key creates the event once', async () => {
  await open()
  await fireEvent(titleField(), 'submitEditing')
  expect(onSubmit).not.toHaveBeenCalled()
  await fireEvent.changeText(titleField(), 'Race')
  await fireEvent(titleField(), 'submitEditing')
  await fireEvent(titleField(), 'submitEditing')
  expect(onSubmit.mock.calls).toEqual([
    [expect.objectContaining({title: 'Race', date: '2026-03-11', start: '10:07', end: '10:37'})],
  ])
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('a failed save shows an error and keeps the input', async () => {
  onSubmit.mockRejectedValue(new UserFacingError('No room left'))
  await open({event: race})
  await fireEvent.changeText(titleField(), 'Regatta')
  await press('Save')
  expect(showAlert).toHaveBeenCalledWith('Could not save', 'No room left')
  expect(titleField()).toHaveDisplayValue('Regatta')
  expect(onClose).not.toHaveBeenCalled()
})

test('a press on the backdrop closes the editor', async () => {
  await open({event: race})
  const [around] = screen.container.queryAll(
    ({props}) => props.focusable === false && props.onClick,
  )
  await fireEvent.press(around!, {nativeEvent: {}})
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('the back key closes the picker first, then the text panel, then the editor', async () => {
  await open({event: race})
  await openChip('Location')
  expect(screen.getByPlaceholderText('Office, Zoom, Google Meet')).toBeTruthy()
  await pressBack()
  expect(screen.queryByPlaceholderText('Office, Zoom, Google Meet')).toBeNull()
  await openChip('10:00 – 11:00')
  await pressBack()
  expect(screen.queryByLabelText('Close time picker')).toBeNull()
  expect(onClose).not.toHaveBeenCalled()
  await pressBack()
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('members of the selected workspace can be invited', async () => {
  await open()
  expect(screen.queryByRole('button', {name: 'Attendees'})).toBeNull()
  await fireEvent.changeText(titleField(), 'Race')
  await openChip('Project')
  await press('Boat')
  await openChip('Attendees')
  await press('Attendee: boris')
  await press('Attendee: anna')
  await press('Attendee: boris')
  await pressBack()
  expect(screen.getByRole('button', {name: 'Attendees: 1'})).toBeTruthy()
  await press('Add')
  expect(onSubmit.mock.lastCall[0]).toMatchObject({workspaceId: 'boat', attendees: ['anna']})
})

test('an occurrence keeps the guest whose invitation gave it another ID', async () => {
  const opened = {...occurrence, workspaceId: 'boat', attendees: ['anna']}
  Object.assign(data, {events: [opened]})
  await open({event: opened})
  Object.assign(data, {events: [{...opened, id: 'stored', attendees: ['anna', 'me']}]})
  await openChip(/^Attendees/)
  await press('Attendee: boris')
  await pressBack()
  await press('Save')
  expect(onSubmit.mock.lastCall[0]).toMatchObject({attendees: ['anna', 'me', 'boris']})
})

test('deleting an event asks for confirmation', async () => {
  const onDelete = jest.fn(async () => void (data.events = []))
  await open({event: race, onDelete})
  await press('Delete event')
  expect(showAlert).toHaveBeenCalledWith(
    'Delete event?',
    '“Race” will be deleted.',
    expect.anything(),
  )
  expect(onDelete).not.toHaveBeenCalled()
  await answer('Delete')
  expect(onDelete).toHaveBeenCalledWith(race)
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('for an occurrence the parent asks, and the editor stays open if the user cancels', async () => {
  const onDelete = jest.fn(async () => {})
  // Somebody else has changed the occurrence, which gave it another ID.
  Object.assign(data, {events: [{...occurrence, id: 'stored'}]})
  await open({event: occurrence, onDelete})
  await fireEvent.changeText(titleField(), 'Regatta')
  await press('Delete event')
  expect(showAlert).not.toHaveBeenCalled()
  expect(onDelete).toHaveBeenCalledTimes(1)
  expect(titleField()).toHaveDisplayValue('Regatta')
  expect(onClose).not.toHaveBeenCalled()
})

test('a whole series can’t be saved without a recurrence', async () => {
  const onSubmitSeries = jest.fn(async () => {})
  await open({event: occurrence, onSubmitSeries})
  await openChip('Repeat: Every day')
  await press('Remove repeat')
  await wait(300)
  await press('Save')
  expect(showAlert).toHaveBeenCalledWith(
    'Could not save',
    'To edit the series, choose a repeat rule.',
  )
  expect(onSubmitSeries).not.toHaveBeenCalled()
})

test('adding a recurrence to a saved event shows an explanation', async () => {
  await open({event: race})
  await openChip('Repeat')
  expect(showAlert).toHaveBeenCalledWith('Repeat for an existing event', expect.any(String))
})

test('the newest note of a recorded call opens after the editor has closed', async () => {
  const note = (id: string, hour: number, kind = 'call') => ({
    id,
    title: id,
    eventId: race.id,
    kind,
    updatedAt: iso(12, hour),
  })
  Object.assign(data, {notes: [note('old', 12), note('new', 13), note('own', 14, 'text')]})
  await open({event: race})
  await fireEvent.press(screen.getByRole('link', {name: 'Open meeting summary: new'}))
  expect(onClose).toHaveBeenCalledTimes(1)
  await wait(100)
  expect(mockPush).toHaveBeenCalledWith('/notes?openNoteId=new')
})
