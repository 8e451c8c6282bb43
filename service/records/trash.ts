/** Lists and restores deleted records. */
import type {RequestContext, ServiceModule} from '../types'
import {belongsTo} from './access'
import {localizedError} from './localizedErrors'
import {findRecord, listDeleted, type RecordKind, type StoredRecord} from './table'
import {restoreWithPermission} from './write'

/** Deleted series are listed together with the records of their kind. */
const kindsIn: Record<string, readonly [RecordKind, ...StoredRecord['kind'][]]> = {
  notes: ['note'],
  tasks: ['task', 'taskSeries'],
  events: ['event', 'eventSeries'],
  workspaces: ['workspace'],
}

function listTrash(context: RequestContext, kinds: readonly StoredRecord['kind'][]) {
  const {db, userId} = context
  return kinds
    .flatMap(kind => listDeleted(db, userId, kind))
    .filter(record => belongsTo(context, record))
    .map(({kind, id, workspaceId, deletedAt, fields}) => ({
      id,
      title: fields.title ?? fields.name,
      deletedAt,
      workspaceName:
        workspaceId === null || kind === 'workspace'
          ? null
          : (findRecord(db, 'workspace', workspaceId)?.fields.name ?? null),
    }))
}

function restore(context: RequestContext, kinds: readonly StoredRecord['kind'][]) {
  const {db, params} = context
  const record = kinds
    .map(kind => findRecord(db, kind, params.id!))
    .find(found => found !== undefined)
  if (!record || !belongsTo(context, record)) throw localizedError(context, 404, 'notFound')
  if (record.deletedAt !== null) restoreWithPermission(context, record)
}

export const trash: ServiceModule = {
  routes: Object.entries(kindsIn).flatMap(([resource, kinds]) => [
    {
      method: 'GET',
      path: `/${resource}/trash`,
      handle: (context: RequestContext) => listTrash(context, kinds),
    },
    {
      method: 'POST',
      path: `/${resource}/:id/restore`,
      handle: (context: RequestContext) => restore(context, kinds),
    },
  ]),
}
