import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import {omitFields, omitUndefined} from '../model/changes'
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
  'createNote' | 'createNoteFromCopy' | 'upsertNote' | 'updateNote' | 'deleteNote'
>

interface NoteDependencies {
  outbox: Outbox
  deletes: DeleteOperations
  showRecord: ApplyRemoteRecord
}

export function createNoteOperations(
  core: StoreCore,
  {outbox, deletes, showRecord}: NoteDependencies,
): NoteOperations {
  const find = (id: string) => core.get().notes.find(note => note.id === id)

  const operations: NoteOperations = {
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

    createNoteFromCopy: ({title, text, content}) =>
      operations.createNote({
        title: [title, dataCopy.defaults.localCopy].filter(Boolean).join(' · '),
        text,
        content,
      }),

    upsertNote: note => showRecord('note', note.id, note),

    async updateNote(input) {
      core.requireAuthenticated()
      const {id} = input
      const given = omitFields(omitUndefined(input), ['id', 'serverUpdatedAt', 'updatedAt', 'sync'])
      const change: Partial<Note> =
        input.text !== undefined && input.content === undefined
          ? {...given, content: textToContent(input.text)}
          : given
      const cached = find(id)
      core.assertCanEdit(cached, change)
      if (cached && !hasNoteUpdateChanges(cached, change)) return cached

      const serverUpdatedAt = getEntityServerUpdatedAt(cached)
      // Further edits don't resolve a conflict: the user must still choose.
      const isInConflict = core
        .get()
        .outbox.some(item => item.conflict && isSameRecord(item, {kind: 'note', localId: id}))
      const note = core.withLocalSync(
        {...(cached as Note), ...change, id, updatedAt: core.nowIso(), serverUpdatedAt},
        isInConflict ? 'conflict' : 'local',
      )
      // Based on the version that the editor opened, so that later remote edits cause a conflict instead of
      // being overwritten.
      const base = toServerUpdatedAt(input.serverUpdatedAt) ?? serverUpdatedAt
      outbox.enqueueChange('note', 'update', id, {
        payload: change as Record<string, unknown>,
        // If the note isn't in the store, its version is determined when the change is sent.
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
  return operations
}
