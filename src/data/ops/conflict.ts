import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {
  COLLECTIONS,
  findRecordInLists,
  normalizeRecord,
  upsertRecordInLists,
} from '../store/records'
import {toServerUpdatedAt} from '../model/syncState'
import type {ConfirmChange} from '../flush/confirm'
import {isSameRecord, type Outbox} from '../outbox/queue'
import {
  hasValidRemoteEntityId,
  isConflictError,
  isNotFoundError,
  type OutboxSender,
} from '../flush/send'
import type {StoreCore} from '../store/core'
import type {ConflictResolution, OutboxFlush} from '../store/moduleInterfaces'
import type {CalendarEvent, ConflictKind, Note, OutboxItem, SyncConflict, Task} from '../types'
import type {NoteOperations} from './notes'

/** What makes it this very note, and not its copy. */
const IDENTITY = ['id', 'createdAt', 'updatedAt', 'serverUpdatedAt', 'sync']
const withoutIdentity = (note: Note): Partial<Note> =>
  Object.fromEntries(Object.entries(note).filter(([field]) => !IDENTITY.includes(field)))

interface ConflictNeeds {
  outbox: Outbox
  sender: OutboxSender
  flush: OutboxFlush
  confirmChange: ConfirmChange
  notes: NoteOperations
}

export function createConflictResolution(
  core: StoreCore,
  {outbox, sender, flush, confirmChange, notes}: ConflictNeeds,
): ConflictResolution {
  const isOpenFor = ({kind, entityId}: Pick<SyncConflict, 'kind' | 'entityId'>) => {
    const {conflict} = core.get()
    return conflict?.kind === kind && conflict.entityId === entityId
  }
  const queuedUpdates = ({kind, entityId}: SyncConflict): OutboxItem[] =>
    core
      .get()
      .outbox.filter(
        item => item.operation === 'update' && isSameRecord(item, {kind, localId: entityId}),
      )
  const removeItems = (items: readonly OutboxItem[]) => {
    const ids = new Set(items.map(({id}) => id))
    core.update(({outbox}) => ({outbox: outbox.filter(({id}) => !ids.has(id))}))
  }

  async function readRemote(kind: ConflictKind, entityId: string) {
    const reply = await core.request(`/${COLLECTIONS[kind]}/${encodeURIComponent(entityId)}`)
    if (!hasValidRemoteEntityId(reply)) throw new UserFacingError(dataCopy.errors.wrongObject)
    return normalizeRecord(kind, reply as Task | Note | CalendarEvent)
  }

  async function load(kind: ConflictKind, entityId: string) {
    const isCurrent = core.createFreshnessCheck()
    const opened = {kind, entityId, remote: null, loading: true, error: null}
    core.update({conflict: opened})
    const finishLoading = (change: Partial<SyncConflict>) => {
      if (!isCurrent() || !isOpenFor(opened)) return
      core.update(({conflict}) => ({conflict: {...conflict!, loading: false, ...change}}))
    }
    try {
      finishLoading({remote: await readRemote(kind, entityId), error: null})
    } catch (error) {
      if (isCurrent() && isOpenFor(opened) && isNotFoundError(error))
        keepLocalAfterRemoteDelete(opened)
      else finishLoading({error: getUserFacingMessage(error, dataCopy.conflict.loadCloudFailed)})
    }
  }

  /** The other version was deleted, so there is nothing left to choose from: this one is sent. */
  function keepLocalAfterRemoteDelete(conflict: Pick<SyncConflict, 'kind' | 'entityId'>) {
    core.update(({outbox}) => ({
      conflict: null,
      outbox: outbox.map(item =>
        isSameRecord(item, {kind: conflict.kind, localId: conflict.entityId})
          ? {...item, conflict: false, error: null, nextAttemptAt: null}
          : item,
      ),
    }))
    void flush.flushOutbox()
  }

  /** The cloud's version becomes the store's. */
  function applyRemoteVersion({kind, entityId, remote}: SyncConflict) {
    // A list that was read before must not bring the older one back.
    core.writeTracker.trackRemoteWrite(kind, entityId, toServerUpdatedAt(remote?.updatedAt))
    core.update(state => {
      const held = findRecordInLists(state, kind, entityId) as Partial<Task> | undefined
      const record = core.withSynced({...remote!, id: entityId})
      // The reply says nothing of subtasks.
      if (held?.subtasks) Object.assign(record, {subtasks: held.subtasks})
      return upsertRecordInLists(state, kind, record)
    })
  }

  /** The open conflict, when the user may choose now. */
  function readyConflict(): SyncConflict | null {
    const {conflict, isResolvingConflict} = core.get()
    return conflict?.remote && !isResolvingConflict ? conflict : null
  }

  return {
    openSyncConflict(kind, entityId) {
      if (findRecordInLists(core.get(), kind, entityId)) void load(kind, entityId)
    },

    closeSyncConflict() {
      if (!core.get().isResolvingConflict) core.update({conflict: null})
    },

    retrySyncConflictLoad() {
      const {conflict, isResolvingConflict} = core.get()
      if (conflict && !conflict.loading && !isResolvingConflict) {
        void load(conflict.kind, conflict.entityId)
      }
    },

    takeRemoteVersion() {
      const conflict = readyConflict()
      if (!conflict) return
      removeItems(queuedUpdates(conflict))
      applyRemoteVersion(conflict)
      core.update({conflict: null})
    },

    async keepLocalVersion() {
      const conflict = readyConflict()
      const base = toServerUpdatedAt(conflict?.remote?.updatedAt)
      if (!conflict || !base) return
      const {kind, entityId} = conflict
      const sent = queuedUpdates(conflict)
      if (sent.length === 0) {
        core.deps.showAlert(dataCopy.conflict.applyFailedTitle, dataCopy.conflict.applyFailedBody)
        return
      }
      const isCurrent = core.createFreshnessCheck()
      const retry: OutboxItem = {
        ...sent[0]!,
        id: outbox.createOutboxId(kind, 'update', entityId),
        payload: Object.assign({}, ...sent.map(({payload}) => payload)) as Record<string, unknown>,
        serverUpdatedAt: base,
        attempts: 0,
        error: null,
        conflict: false,
      }
      core.update({conflict: null, isResolvingConflict: true})
      // What is typed from here on is a change of its own, and stays queued.
      const release = outbox.lockItemsWhileSending(sent.map(({id}) => id))
      try {
        const reply = await sender.sendOutboxItem(retry)
        if (!isCurrent()) return
        if (!hasValidRemoteEntityId(reply) || reply.id !== entityId) {
          throw new UserFacingError(dataCopy.errors.wrongObject)
        }
        core.update(({outbox}) => ({
          outbox: outbox.flatMap(item =>
            item.id === sent[0]!.id ? [retry] : sent.some(({id}) => id === item.id) ? [] : [item],
          ),
        }))
        confirmChange(retry, reply)
      } catch (error) {
        if (!isCurrent()) return
        if (isConflictError(error)) void load(kind, entityId)
        else {
          // Perhaps only the answer got lost, and the version in the cloud is another one by now.
          const remote = await readRemote(kind, entityId).catch(() => conflict.remote)
          if (!isCurrent()) return
          const message = getUserFacingMessage(error, dataCopy.errors.tryAgain)
          core.update({conflict: {...conflict, remote, error: message}})
        }
      } finally {
        release()
        if (isCurrent()) core.update({isResolvingConflict: false})
      }
    },

    async saveLocalCopy() {
      const conflict = readyConflict()
      if (conflict?.kind !== 'note') return
      const local = core.get().notes.find(({id}) => id === conflict.entityId)
      if (!local) {
        core.deps.showAlert(
          dataCopy.conflict.saveCopyFailedTitle,
          dataCopy.conflict.saveCopyFailedBody,
        )
        return
      }
      const isCurrent = core.createFreshnessCheck()
      core.update({isResolvingConflict: true})
      const title = local.title?.trim() || dataCopy.defaults.note
      try {
        await notes.createNote({
          ...withoutIdentity(local),
          title: `${title}${dataCopy.defaults.noteCopySuffix}`,
        })
        if (!isCurrent()) return
        removeItems(queuedUpdates(conflict))
        applyRemoteVersion(conflict)
        core.update({conflict: null})
      } catch (error) {
        // Nothing has changed: the sheet stays open on both versions.
        if (isCurrent() && isOpenFor(conflict)) {
          core.update({
            conflict: {...conflict, error: getUserFacingMessage(error, dataCopy.errors.tryAgain)},
          })
        }
      } finally {
        if (isCurrent()) core.update({isResolvingConflict: false})
      }
    },
  }
}
