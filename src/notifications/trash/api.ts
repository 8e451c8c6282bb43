import {isRecord} from '@/auth/api/errors'
import type {ApiFetch} from '@/auth/types'
import {objectOrEmpty, findFirstText, findListField} from '@/data/replyFields'

/** The service has a separate trash for each kind of record. */
const KINDS = {notes: 'note', tasks: 'task', events: 'event', workspaces: 'workspace'} as const

type TrashResource = keyof typeof KINDS
type TrashKind = (typeof KINDS)[TrashResource]

export const TRASH_RESOURCES = Object.keys(KINDS) as TrashResource[]

export interface TrashItem {
  /** Unique among all kinds. */
  key: string
  id: string
  kind: TrashKind
  resource: TrashResource
  /** May be empty. */
  title: string
  /** The project's name. */
  context: string | null
  deletedAt: string
}

/** Finds the list in a reply; undefined if there is none. */
function findTrashCollection(reply: unknown, resource: TrashResource): unknown[] | undefined {
  if (Array.isArray(reply)) return reply
  if (!isRecord(reply)) return undefined
  const fields = [resource, KINDS[resource], 'items', 'results', 'trash', 'deletedItems']
  return findListField(reply, fields) ?? findTrashCollection(reply.data, resource)
}

export const getTrashCollection = (reply: unknown, resource: TrashResource): unknown[] =>
  findTrashCollection(reply, resource) ?? []

export function normalizeTrashItem(entry: unknown, resource: TrashResource): TrashItem | undefined {
  if (!isRecord(entry)) return undefined
  const id = findFirstText(entry.id, entry.noteId, entry.taskId, entry.eventId, entry.workspaceId)
  const deletedAt = findFirstText(entry.deletedAt, entry.removedAt)
  if (!id || !deletedAt || Number.isNaN(Date.parse(deletedAt))) return undefined
  return {
    key: `${resource}:${id}`,
    id,
    kind: KINDS[resource],
    resource,
    title: findFirstText(entry.title, entry.name) ?? '',
    context: findFirstText(
      entry.workspaceName,
      objectOrEmpty(entry.workspace).name,
      entry.projectName,
    ),
    deletedAt,
  }
}

export async function isOutOfTrash(apiFetch: ApiFetch, {resource, key}: TrashItem) {
  const entries = findTrashCollection((await apiFetch(`/${resource}/trash`)) ?? [], resource)
  if (!entries) throw new TypeError('The reply holds no list')
  return entries.every(entry => normalizeTrashItem(entry, resource)?.key !== key)
}

/**
 * Loads all deleted records, newest first. `failedResources` lists the kinds that could not be
 * loaded.
 */
export async function getTrashItems(
  apiFetch: ApiFetch,
  signal?: AbortSignal,
): Promise<{items: TrashItem[]; failedResources: TrashResource[]}> {
  const replies = await Promise.allSettled(
    TRASH_RESOURCES.map(resource => apiFetch(`/${resource}/trash`, signal && {signal})),
  )
  const items = new Map<string, TrashItem>()
  const failedResources: TrashResource[] = []
  for (const [index, resource] of TRASH_RESOURCES.entries()) {
    const reply = replies[index]!
    if (reply.status === 'rejected') {
      failedResources.push(resource)
      continue
    }
    for (const entry of getTrashCollection(reply.value, resource)) {
      const item = normalizeTrashItem(entry, resource)
      if (item) items.set(item.key, item)
    }
  }
  const newestFirst = [...items.values()].toSorted(
    (one, other) => Date.parse(other.deletedAt) - Date.parse(one.deletedAt),
  )
  return {items: newestFirst, failedResources}
}

export const restoreTrashItem = (
  apiFetch: ApiFetch,
  {resource, id}: Pick<TrashItem, 'resource' | 'id'>,
): Promise<unknown> => apiFetch(`/${resource}/${encodeURIComponent(id)}/restore`, {method: 'POST'})
