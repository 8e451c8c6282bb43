import {act, fireEvent, render, screen} from '@testing-library/react-native'
import {UserFacingError} from '@/auth/api/errors'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {DataContext, type DataContextValue} from '@/data/context'
import type {Note, Workspace} from '@/data/types'
import {i18n} from '@/i18n/i18n'
import * as alerts from '@/platform/alerts'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {NoteListCard, type NoteListCardProps} from './NoteListCard'

const home: Workspace = {id: 'home', name: 'Home'}
const garden: Workspace = {id: 'garden', name: 'Garden'}
/**
 * The signed-in user is 'me', so two participants remain for the badge. Boris has no name, but
 * only the first of them, Anna, is named in the label.
 */
const note: Note = {
  id: 'n1',
  title: 'Boat',
  text: '',
  content: {type: 'doc', content: []},
  workspaceId: 'home',
  collaborators: [{userId: 'me'}, {userId: 'anna', name: 'Anna'}, {userId: 'boris'}],
}

/**
 * Replaces the real alert for the whole file; clearAllMocks forgets the calls between tests but
 * keeps this empty implementation.
 */
const showAlert = jest.spyOn(alerts, 'showAlert').mockImplementation(() => {})
const log: unknown[] = []
/**
 * The void makes the callback return undefined instead of the new length that push gives.
 */
const logCall = (what: string) => () => void log.push(what)

const data = {openSyncConflict: logCall('conflict')} as unknown as DataContextValue
/**
 * A minimal store whose data never changes, so subscribing does nothing and returns an empty
 * unsubscribe function.
 */
const store = {get: () => data, subscribe: () => () => {}}

const draw = (props: Partial<NoteListCardProps> = {}) => (
  <ScreenFrame>
    <AuthContext value={{user: {id: 'me'}} as AuthContextValue}>
      <DataContext value={store}>
        <NoteListCard
          note={note}
          workspaces={[home, garden]}
          onOpenNote={logCall('open')}
          onPinNote={logCall('pin')}
          onDeleteNote={logCall('delete')}
          onMoveNoteToWorkspace={async () => log.push('move')}
          {...props}
        />
      </DataContext>
    </AuthContext>
  </ScreenFrame>
)

const body = () => screen.getByTestId('note-card-body-n1')
/**
 * Advancing inside act lets React finish the updates that timers and promises cause before the
 * test goes on.
 */
const wait = (ms: number) => act(async () => jest.advanceTimersByTimeAsync(ms))
const pickWorkspace = async () => {
  await fireEvent.press(screen.getByTestId('note-workspace-chip-n1'))
  await wait(300)
}

beforeAll(() => i18n.setLanguage('en'))
beforeEach(() => {
  jest.useFakeTimers()
  jest.clearAllMocks()
  // Emptying the array in place matters, because the callbacks hold on to this same array.
  log.length = 0
})
afterEach(() => jest.useRealTimers())

test('a card shows the title and the other participants', async () => {
  await render(draw())
  expect(body().props.accessibilityLabel).toBe('Open note: Boat')
  expect(screen.getByLabelText('Note participants: 2. Anna')).toBeTruthy()
  await fireEvent.press(body())
  expect(log).toEqual(['open'])
})

test("a pinned note's label says so", async () => {
  await render(draw({note: {...note, pinned: true}}))
  expect(body().props.accessibilityLabel).toBe('Open note: Boat, pinned')
})

test.each([
  ['a note that can only be deleted', {deleteOnly: true}, ['Delete']],
  ['a read-only note', {readOnly: true}, []],
  ['an editable note', {}, ['Workspace', 'Pin', 'Delete']],
])('actions of %s', async (_situation, props, names: string[]) => {
  await render(draw(props))
  const {accessibilityActions} = body().props as {accessibilityActions: {label: string}[]}
  expect(accessibilityActions.map(({label}) => label)).toEqual(names)
  await fireEvent.press(body())
  // Of the three cases only the editable note offers Pin, so this expects a press to open that
  // note and to do nothing for the others.
  expect(log).toEqual(names.includes('Pin') ? ['open'] : [])
})

test('a refused move shows an alert, and another project can be selected', async () => {
  let isRefused = true
  await render(
    draw({
      async onMoveNoteToWorkspace(_note, workspace) {
        // Logged before the refusal, so the log shows attempts: 'garden' for the refused one and
        // undefined for "No workspace".
        log.push(workspace?.id)
        if (isRefused) throw new UserFacingError('View only')
      },
    }),
  )
  await pickWorkspace()
  await fireEvent.press(screen.getByRole('button', {name: 'Garden'}))
  // Lets the rejected promise settle without moving the clock.
  await wait(0)
  expect(showAlert).toHaveBeenCalledWith('Could not move', 'View only')

  // The handler reads this variable when called, so the next choice succeeds without drawing the
  // card again. That choice also shows that the picker stayed open after the refusal.
  isRefused = false
  await fireEvent.press(screen.getByRole('button', {name: 'No workspace'}))
  await wait(300)
  expect(log).toEqual(['garden', undefined])
  expect(screen.queryByRole('button', {name: 'Garden'})).toBeNull()
})

test('a recycled row closes the picker of its previous note', async () => {
  await render(draw())
  await pickWorkspace()
  // Rerendering with another ID keeps the same component instance, as a list does when it reuses a
  // row.
  await screen.rerender(draw({note: {...note, id: 'n2'}}))
  expect(screen.queryByRole('button', {name: 'Garden'})).toBeNull()
})
