import {getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import {dataCopy} from '../copy'
import {omitFields} from '../model/changes'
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

/** Fields that a copy of the note must not inherit. */
const IDENTITY_FIELDS = ['id', 'createdAt', 'updatedAt', 'serverUpdatedAt', 'sync']

interface ConflictDependencies {
  outbox: Outbox
  sender: OutboxSender
  flush: OutboxFlush
  confirmChange: ConfirmChange
  notes: NoteOperations
}

export function createConflictResolution(
  core: StoreCore,
  {outbox, sender, flush, confirmChange, notes}: ConflictDependencies,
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

  async function fetchRemote(kind: ConflictKind, entityId: string) {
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
      finishLoading({remote: await fetchRemote(kind, entityId), error: null})
    } catch (error) {
      if (isCurrent() && isOpenFor(opened) && isNotFoundError(error))
        keepLocalAfterRemoteDelete(opened)
      else finishLoading({error: getUserFacingMessage(error, dataCopy.conflict.loadCloudFailed)})
    }
  }

  /** The remote version was deleted, so the local one is sent without asking. */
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

  /** Replaces the local version by the remote one. */
  function applyRemoteVersion({kind, entityId, remote}: SyncConflict) {
    // Prevents a list requested earlier from restoring the older version.
    core.writeTracker.trackRemoteWrite(kind, entityId, toServerUpdatedAt(remote?.updatedAt))
    core.update(state => {
      const localRecord = findRecordInLists(state, kind, entityId) as Partial<Task> | undefined
      const record = core.withSynced({...remote!, id: entityId})
      // The response doesn't include subtasks.
      if (localRecord?.subtasks) Object.assign(record, {subtasks: localRecord.subtasks})
      return upsertRecordInLists(state, kind, record)
    })
  }

  /** Returns the open conflict if it can be resolved now. */
  function getResolvableConflict(): SyncConflict | null {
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
      const conflict = getResolvableConflict()
      if (!conflict) return
      removeItems(queuedUpdates(conflict))
      applyRemoteVersion(conflict)
      core.update({conflict: null})
    },

    async keepLocalVersion() {
      const conflict = getResolvableConflict()
      const base = toServerUpdatedAt(conflict?.remote?.updatedAt)
      if (!conflict || !base) return
      const {kind, entityId} = conflict
      const sentItems = queuedUpdates(conflict)
      if (sentItems.length === 0) {
        core.deps.showAlert(dataCopy.conflict.applyFailedTitle, dataCopy.conflict.applyFailedBody)
        return
      }
      const isCurrent = core.createFreshnessCheck()
      const retry: OutboxItem = {
        ...sentItems[0]!,
        id: outbox.createOutboxId(kind, 'update', entityId),
        payload: Object.assign({}, ...sentItems.map(({payload}) => payload)) as Record<
          string,
          unknown
        >,
        serverUpdatedAt: base,
        attempts: 0,
        error: null,
        conflict: false,
      }
      core.update({conflict: null, isResolvingConflict: true})
      // Later edits are queued separately and aren't part of this request.
      const release = outbox.lockItemsWhileSending(sentItems.map(({id}) => id))
      try {
        const reply = await sender.sendOutboxItem(retry)
        if (!isCurrent()) return
        if (!hasValidRemoteEntityId(reply) || reply.id !== entityId) {
          throw new UserFacingError(dataCopy.errors.wrongObject)
        }
        core.update(({outbox}) => ({
          outbox: outbox.flatMap(item =>
            item.id === sentItems[0]!.id
              ? [retry]
              : sentItems.some(({id}) => id === item.id)
                ? []
                : [item],
          ),
        }))
        confirmChange(retry, reply)
      } catch (error) {
        if (!isCurrent()) return
        if (isConflictError(error)) void load(kind, entityId)
        else {
          // The request may have succeeded without a response, so the remote version is fetched again.
          const remote = await fetchRemote(kind, entityId).catch(() => conflict.remote)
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
      const conflict = getResolvableConflict()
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
          ...omitFields(local, IDENTITY_FIELDS),
          title: `${title}${dataCopy.defaults.noteCopySuffix}`,
        })
        if (!isCurrent()) return
        removeItems(queuedUpdates(conflict))
        applyRemoteVersion(conflict)
        core.update({conflict: null})
      } catch (error) {
        // Keeps the sheet open with both versions.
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
