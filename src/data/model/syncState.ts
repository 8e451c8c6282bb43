import {dataCopy} from '../copy'
import type {SyncedRecord, SyncState, SyncStatus} from '../types'

/** Prefix of IDs that the service hasn't confirmed. */
const LOCAL_ID_PREFIX = 'local-'
const LOCAL_WORKSPACE_PREFIX = 'local-workspace-'

export type LocalIdKind = 'workspace' | 'taskSeries' | 'eventSeries'

export const createLocalId = (kind: LocalIdKind, now: number, random: () => number) =>
  `${LOCAL_ID_PREFIX}${kind}-${now}-${randomCharacters(7, random)}`

/** Returns random characters from 0-9 and a-z. */
export function randomCharacters(count: number, random: () => number): string {
  let text = ''
  while (text.length < count) text += Math.floor(random() * 36).toString(36)
  return text
}

export const isLocalId = (id: unknown): id is string =>
  typeof id === 'string' && id.startsWith(LOCAL_ID_PREFIX)

export const isLocalWorkspaceId = (id: unknown): id is string =>
  typeof id === 'string' && id.startsWith(LOCAL_WORKSPACE_PREFIX)

/** Returns the record with this sync status. The default message depends on the status. */
export function withLocalSync<Item extends {sync?: SyncState}>(
  record: Item,
  status: SyncStatus,
  now: string,
  message?: string | null,
): Item & {sync: SyncState} {
  return {
    ...record,
    sync: {...record.sync, status, message: message ?? dataCopy.sync[status], updatedAt: now},
  }
}

/** Marks the record as synced: its `updatedAt` becomes the service's version. */
export function withSynced<
  Item extends Pick<SyncedRecord, 'updatedAt' | 'serverUpdatedAt' | 'sync'>,
>(record: Item, now: string, message = dataCopy.sync.synced): Item & {sync: SyncState} {
  const {sync} = record
  const serverUpdatedAt = record.updatedAt ?? null
  if (
    sync?.status === 'synced' &&
    sync.message === message &&
    record.serverUpdatedAt === serverUpdatedAt &&
    (record.updatedAt == null || sync.updatedAt === record.updatedAt)
  ) {
    return record as Item & {sync: SyncState}
  }
  return {
    ...record,
    serverUpdatedAt,
    sync: {...sync, status: 'synced', message, updatedAt: record.updatedAt ?? now},
  }
}

export function toServerUpdatedAt(value: unknown): string | null {
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : value.toISOString()
  return typeof value === 'string' && value.trim() ? value : null
}

/** Returns the version on the service that changes of this record are based on. */
export function getEntityServerUpdatedAt(
  record: {serverUpdatedAt?: unknown; updatedAt?: unknown} | null | undefined,
): string | null {
  if (!record) return null
  return toServerUpdatedAt(
    record.serverUpdatedAt === undefined ? record.updatedAt : record.serverUpdatedAt,
  )
}
