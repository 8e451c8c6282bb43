import {noteKeys} from '@/data/model/noteKeys'
import type {KeyValueStore} from '@/platform/types'
import type {CollaborationSocket} from '../page/sharedNote'
import {hasRefused, isForGood} from './collaboration'
import type {UnsentEditsStore} from './unsentEdits'

interface SendingNeeds {
  edits: UnsentEditsStore
  storage: KeyValueStore
  request: CollaborationSocket['request']
}

/** Sends what was written in shared notes without a connection. Fails when there is still none. */
export async function sendUnsentEdits(userId: string, {edits, storage, request}: SendingNeeds) {
  for (const [noteId, unsent] of Object.entries(await edits.readAll(userId))) {
    const answer = await request('note:update', {noteId, update: unsent.update})
    if ('isStored' in answer) await edits.forget(userId, noteId, unsent)
    else if (hasRefused(answer) && isForGood(answer))
      await edits.giveUp(userId, noteId, copy =>
        storage.setItem(noteKeys.copy(userId, noteId), JSON.stringify(copy)),
      )
  }
}
