/** Stores the feedback that users send. */
import {serviceError} from './serviceError'
import type {ServiceModule} from './types'
import {objectOrEmpty, stringOrEmpty} from './payload'

export const feedback: ServiceModule = {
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
        const message = stringOrEmpty(objectOrEmpty(request.body).message).trim()
        if (!message) throw serviceError(400, 'The message is empty')
        db.prepare('INSERT INTO feedback VALUES (?, ?, ?, ?)').run(newId(), userId, message, now())
        return {success: true}
      },
    },
  ],
}
