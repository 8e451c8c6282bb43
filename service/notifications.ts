/** Notifications: the list, its unread count, and the events that keep devices up to date. */
import type {DatabaseSync} from 'node:sqlite'
import {toIsoString} from './records/time'
import type {ServiceModule, ServiceContext} from './types'
import {parseCount} from './payload'

export interface NewNotification {
  /** "upcoming", "reminder", "conflict", "overdue", "ai", "system" … */
  type: string
  title: string
  message: string
  isRead?: boolean
  sourceType?: string
  sourceId?: string
  data?: Record<string, unknown>
}

const PAGE_SIZE = 20

type Row = Record<string, unknown>

const toNotification = ({
  id,
  type,
  title,
  message,
  timestamp,
  isRead,
  sourceType,
  sourceId,
  data,
}: Row) => ({
  id,
  type,
  title,
  message,
  timestamp,
  isRead: isRead === 1,
  ...(sourceType === null ? {} : {sourceType}),
  ...(sourceId === null ? {} : {sourceId}),
  ...(data === null ? {} : {data: JSON.parse(data as string) as unknown}),
})

function countNotifications(db: DatabaseSync, userId: string) {
  const counts = db
    .prepare(
      'SELECT count(*) AS total, coalesce(sum(isRead = 0), 0) AS unreadCount FROM notifications WHERE userId = ?',
    )
    .get(userId)!
  return counts as {total: number; unreadCount: number}
}

/** Adds a notification and pushes it to the user's devices. */
export function notify(
  {db, newId, now, push}: Pick<ServiceContext, 'db' | 'newId' | 'now' | 'push'>,
  userId: string,
  {type, title, message, isRead = false, sourceType, sourceId, data}: NewNotification,
) {
  const id = newId()
  db.prepare(
    `INSERT INTO notifications
      (id, userId, type, title, message, timestamp, isRead, sourceType, sourceId, data)
      VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?)`,
  ).run(
    id,
    userId,
    type,
    title,
    message,
    toIsoString(now()),
    Number(isRead),
    sourceType ?? null,
    sourceId ?? null,
    data ? JSON.stringify(data) : null,
  )
  const notification = toNotification(
    db.prepare('SELECT * FROM notifications WHERE id = ?').get(id)!,
  )
  const {unreadCount} = countNotifications(db, userId)
  push([userId], 'notifications:new', {notification, unreadCount})
  return notification
}

export const notifications: ServiceModule = {
  schema: `
    CREATE TABLE IF NOT EXISTS notifications (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      type TEXT NOT NULL, title TEXT NOT NULL, message TEXT NOT NULL, timestamp TEXT NOT NULL,
      isRead INTEGER NOT NULL DEFAULT 0, sourceType TEXT, sourceId TEXT, data TEXT
    );
    CREATE INDEX IF NOT EXISTS notifications_by_time ON notifications (userId, timestamp);
  `,
  routes: [
    {
      method: 'GET',
      path: '/notifications',
      handle({db, userId, request}) {
        const page = parseCount(request.query.get('page'), 1, 1_000_000)
        const limit = parseCount(request.query.get('limit'), PAGE_SIZE)
        const rows = db
          .prepare(
            'SELECT * FROM notifications WHERE userId = ? ORDER BY timestamp DESC, rowid DESC LIMIT ? OFFSET ?',
          )
          .all(userId, limit, (page - 1) * limit)
        return {notifications: rows.map(toNotification), ...countNotifications(db, userId), page}
      },
    },
    {
      method: 'POST',
      path: '/notifications/read/:id',
      handle({db, userId, params, push}) {
        db.prepare('UPDATE notifications SET isRead = 1 WHERE userId = ? AND id = ?').run(
          userId,
          params.id!,
        )
        const {unreadCount} = countNotifications(db, userId)
        push([userId], 'notifications:read', {notificationId: params.id, unreadCount})
      },
    },
    {
      method: 'POST',
      path: '/notifications/read-all',
      handle({db, userId, push}) {
        db.prepare('UPDATE notifications SET isRead = 1 WHERE userId = ?').run(userId)
        push([userId], 'notifications:read-all', {unreadCount: 0})
      },
    },
  ],
}
