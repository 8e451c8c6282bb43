import type {ApiFetch} from '@/auth/types'
import {createNotificationList} from './notificationList'

const notifications = ['install', 'tidy'].map(id => ({
  id,
  title: id,
  timestamp: '2026-03-11T10:00:00Z',
  isRead: false,
}))

async function openList(answerToMark: () => Promise<unknown>) {
  const apiFetch = (async (path: string) =>
    path.startsWith('/notifications?')
      ? {notifications, unreadCount: 30}
      : answerToMark()) as ApiFetch
  const list = createNotificationList(apiFetch, () => 0)
  await list.operations.ensureLoaded()
  return list
}

const refused = () => Promise.reject(new Error('Not now'))

test.each([
  ['one is read', 'markAsRead', async () => {}, 29, [true, false]],
  ['all are read, also those on later pages', 'markAllAsRead', async () => {}, 0, [true, true]],
  ['one is refused', 'markAsRead', refused, 30, [false, false]],
  ['all are refused', 'markAllAsRead', refused, 30, [false, false]],
] as const)('%s', async (_situation, operation, answer, unreadCount, read) => {
  const list = await openList(answer)
  await list.operations[operation]('install')
  expect(list.get().unreadCount).toBe(unreadCount)
  expect(list.get().notifications.map(({isRead}) => isRead)).toEqual(read)
})
