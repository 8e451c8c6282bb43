/*
 * Renders the header with a stubbed session and data store and follows two notifications from the
 * bell to the full list. One points to an existing task, the other to a record that isn't there.
 * The fake `apiFetch` records the POST paths and derives its answers from them, so a list fetched
 * again agrees with what was marked as read.
 */
import {fireEvent, render, screen, waitFor} from '@testing-library/react-native'
import type {ReactNode} from 'react'
import {AuthContext} from '@/auth/AuthProvider'
import type {AuthContextValue} from '@/auth/types'
import {type DataContextValue, DataContext} from '@/data/context'
import {i18n} from '@/i18n/i18n'
import {ScreenFrame} from '../../../testing/ScreenFrame'
import {MobileHeader} from './MobileHeader'

/**
 * Jest moves the mock factories above the imports and lets them use outer variables only if their
 * names start with 'mock'. The array is touched only when `push` is called, by which time it
 * exists.
 */
const mockPushed: string[] = []

jest.mock('expo-router', () => ({
  usePathname: () => '/tasks',
  useRouter: () => ({push: (route: string) => mockPushed.push(route)}),
  router: {},
}))
jest.mock('@gorhom/bottom-sheet', () => ({
  ...jest.requireActual('@gorhom/bottom-sheet/mock'),
  useBottomSheetScrollableCreator: () => undefined,
}))
// Views have no size in tests, so a virtualized list would render no rows.
jest.mock('@/ui/rows/WindowedList', () => ({
  WindowedList: jest.requireActual('react-native').FlatList,
}))
// Shows the children exactly while visible, with no closing animation, so a closed sheet's content
// is gone from the tree.
jest.mock('@/ui/BottomSheet', () => ({
  BottomSheet: ({visible, children}: {visible: boolean; children: ReactNode}) =>
    visible && children,
}))

/**
 * Contains 'milk' but not 'gone', which is what makes one notification openable and the other not.
 */
const data = {
  tasks: [{id: 'milk'}],
  events: [],
  notes: [],
  subscribeRealtime: () => () => {},
} as unknown as DataContextValue
/**
 * Returns the same object on each call and never notifies, so the store causes no renders of its
 * own.
 */
const store = {get: () => data, subscribe: () => () => {}}

/**
 * The id contains a space on purpose of the path check: it has to arrive encoded, as
 * 'about%20milk'.
 */
const notificationAbout = (sourceId: string) => ({
  id: `about ${sourceId}`,
  type: 'reminder',
  title: `Think of ${sourceId}`,
  message: '',
  timestamp: '2025-03-10T10:00:00.000Z',
  isRead: false,
  sourceType: 'task',
  sourceId,
})

test('pressing a notification marks it as read and opens its record, if that exists', async () => {
  // The queries below match English labels.
  i18n.setLanguage('en')
  const posted: string[] = []
  const apiFetch: AuthContextValue['apiFetch'] = async (path, options) => {
    // Recorded before the path check, because the requests that mark as read return undefined from
    // the next line.
    if (options?.method === 'POST') posted.push(path)
    if (!path.startsWith('/notifications?')) return undefined
    const notifications = ['milk', 'gone'].map(sourceId => ({
      ...notificationAbout(sourceId),
      isRead: posted.includes(`/notifications/read/about%20${sourceId}`),
    }))
    // Goes from 2 to 1 to 0 as the two notifications are marked.
    return {notifications, unreadCount: 2 - posted.length}
  }
  const session = {
    apiFetch,
    apiUrl: 'http://localhost',
    isAuthenticated: true,
    isBootstrapping: false,
    user: null,
  }
  await render(
    <ScreenFrame>
      <AuthContext value={session as Partial<AuthContextValue> as AuthContextValue}>
        <DataContext value={store}>
          <MobileHeader />
        </DataContext>
      </AuthContext>
    </ScreenFrame>,
  )

  const bell = await screen.findByRole('button', {name: 'Notifications, 2 unread'})
  await fireEvent.press(bell)
  expect(bell).toBeExpanded()
  await fireEvent.press(screen.getByText('Think of gone'))
  // Pressing an entry in the popover closes it; the same notification is then found as a button in
  // the full list.
  expect(bell).toBeCollapsed()

  const withoutRecord = {name: 'Unread. Mark as read: Think of gone'}
  await fireEvent.press(screen.getByRole('button', withoutRecord))
  // Without a record the press only marks as read: no route is pushed, and the 'Unread' label
  // disappears.
  expect(mockPushed).toEqual([])
  expect(screen.queryByRole('button', withoutRecord)).toBeNull()

  await fireEvent.press(screen.getByRole('button', {name: 'Unread. Open: Think of milk'}))
  expect(mockPushed).toEqual(['/tasks?openTaskId=milk'])
  expect(posted).toEqual(['/notifications/read/about%20gone', '/notifications/read/about%20milk'])
  // The name without a count shows that nothing is unread any more.
  expect(screen.getByRole('button', {name: 'Notifications'})).toBeTruthy()
  // Opening a record also closes the list, which may take a further render.
  await waitFor(() => expect(screen.queryByText('Think of milk')).toBeNull())
})
