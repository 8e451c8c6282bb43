import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omit, omitUndefined} from '../model/changes'
import {textToContent} from '../model/noteContent'
import {getEntityServerUpdatedAt, toServerUpdatedAt} from '../model/syncState'
import {buildNoteCreatePayload} from '../model/writeBodies'
import {hasNoteUpdateChanges, isSameRecord} from '../outbox/queue'
import type {StoreCore} from '../store/core'
import type {ApplyRemoteRecord} from '../store/moduleInterfaces'
import type {Note} from '../types'
import type {DeleteOperations} from './deletes'
import type {Outbox} from '../outbox/queue'

export type NoteOperations = Pick<
  DataOperations,
  'createNote' | 'upsertNote' | 'updateNote' | 'deleteNote'
>

interface NoteNeeds {
  outbox: Outbox
  deletes: DeleteOperations
  showRecord: ApplyRemoteRecord
}

export function createNoteOperations(
  core: StoreCore,
  {outbox, deletes, showRecord}: NoteNeeds,
): NoteOperations {
  const find = (id: string) => core.get().notes.find(note => note.id === id)

  return {
    async createNote(input) {
      core.requireAuthenticated()
      const body = buildNoteCreatePayload(input)
      core.assertWorkspaceCanEdit(body.workspaceId)
      const now = core.nowIso()
      const note = core.withLocalSync<Note>(
        {...body, id: core.createUuid(), createdAt: now, updatedAt: now, serverUpdatedAt: null},
        'local',
      )
      core.update(({notes}) => ({notes: [note, ...notes]}))
      outbox.enqueueChange('note', 'create', note.id, {
        payload: body,
        serverUpdatedAt: null,
      })
      core.deps.capture('note created', {
        kind: body.kind || 'custom',
        note_type: body.noteType || body.type || 'text',
        has_workspace: Boolean(body.workspaceId),
        has_event: Boolean(body.eventId),
        has_audio: Boolean(body.audioUrl || body.audio),
      })
      return note
    },

    upsertNote: note => showRecord('note', note.id, note),

    async updateNote(input) {
      core.requireAuthenticated()
      const {id} = input
      const given = omit(omitUndefined(input), ['id', 'serverUpdatedAt', 'updatedAt', 'sync'])
      const change: Partial<Note> =
        input.text !== undefined && input.content === undefined
          ? {...given, content: textToContent(input.text)}
          : given
      const cached = find(id)
      core.assertCanEdit(cached, change)
      if (cached && !hasNoteUpdateChanges(cached, change)) return cached

      const serverUpdatedAt = getEntityServerUpdatedAt(cached)
      // Typing on settles no conflict: the user still has to choose.
      const isInConflict = core
        .get()
        .outbox.some(item => item.conflict && isSameRecord(item, {kind: 'note', localId: id}))
      const note = core.withLocalSync(
        {...(cached as Note), ...change, id, updatedAt: core.nowIso(), serverUpdatedAt},
        isInConflict ? 'conflict' : 'local',
      )
      // What somebody else wrote since the typing began is not overwritten, but comes into conflict.
      const base = toServerUpdatedAt(input.serverUpdatedAt) ?? serverUpdatedAt
      outbox.enqueueChange('note', 'update', id, {
        payload: change as Record<string, unknown>,
        // Without the note nobody knows yet what the change is based on: the flush finds out.
        ...(cached && {serverUpdatedAt: base}),
        recordName: note.title,
      })
      core.update(({notes}) => ({notes: notes.map(one => (one.id === id ? note : one))}))
      return note
    },

    async deleteNote(id) {
      core.requireAuthenticated()
      const note = find(id)
      if (!note) return
      core.assertCanEdit(note)
      deletes.deleteRecord('note', note, dataCopy.toasts.noteDeleted)
    },
  }
}
