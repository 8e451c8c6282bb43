import {noteStorageKeys} from '@/data/model/noteStorageKeys'
import type {DataOperations} from '@/data/context'
import type {KeyValueStore} from '@/platform/types'
import type {CollaborationSocket} from '../page/sharedNote'
import {isCollaborationRefusal, isPermanentRefusal} from './collaboration'
import type {UnsentEditsStore} from './unsentEdits'

interface SendDependencies extends Pick<DataOperations, 'createNoteFromCopy'> {
  edits: UnsentEditsStore
  storage: KeyValueStore
  request: CollaborationSocket['request']
}

/** Sends the persisted unsent edits of shared notes that aren't open. Rejects while offline. */
export async function sendUnsentEdits(userId: string, dependencies: SendDependencies) {
  const {edits, storage, createNoteFromCopy, request} = dependencies
  for (const [noteId, unsent] of Object.entries(await edits.readAll(userId))) {
    if (edits.openNotes.get().includes(noteId)) continue
    for (const {page, version, update} of unsent) {
      const answer = await request('note:update', {noteId, update})
      if ('isStored' in answer) await edits.forget(userId, noteId, [{page, version}])
      else if (isCollaborationRefusal(answer) && isPermanentRefusal(answer)) {
        await edits.moveToCopy(userId, noteId, copy => {
          const isGone = answer.error === 404
          if (isGone) return createNoteFromCopy(copy)
          return storage.setItem(noteStorageKeys.copy(userId, noteId), JSON.stringify(copy))
        })
        break
      }
    }
  }
}
