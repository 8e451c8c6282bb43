/** What people write to the team. */
import {failure} from './failure'
import type {Family} from './types'
import {bodyOf, textOf} from './wire'

export const feedback: Family = {
  schema: `
    CREATE TABLE IF NOT EXISTS feedback (
      id TEXT PRIMARY KEY, userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE,
      message TEXT NOT NULL, createdAt INTEGER NOT NULL
    );
  `,
  routes: [
    {
      method: 'POST',
      path: '/feedback',
      handle({db, newId, now, request, userId}) {
        const message = textOf(bodyOf(request.body).message).trim()
        if (!message) throw failure(400, 'The message is empty')
        db.prepare('INSERT INTO feedback VALUES (?, ?, ?, ?)').run(newId(), userId, message, now())
        return {success: true}
      },
    },
  ],
}
