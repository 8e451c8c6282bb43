import type {PendingUndoDelete, RecordKind, Task} from '../types'
import {reuseListIfEqual} from '../model/lists'

/**
 * Removes tasks with all their subtasks, at any depth. Subtasks are recognized by their nesting or their
 * `parentId`, since the service also sends flat lists.
 */
export function removeFromTaskTree(tasks: Task[], ids: Iterable<string>): Task[] {
  const removed = new Set(ids)
  if (removed.size === 0) return tasks
  const childrenOf = new Map<string, string[]>()
  const collect = (list: readonly Task[], parentId?: string | null) => {
    for (const task of list) {
      const parent = task.parentId ?? parentId
      if (parent) {
        const children = childrenOf.get(parent)
        if (children) children.push(task.id)
        else childrenOf.set(parent, [task.id])
      }
      if (task.subtasks?.length) collect(task.subtasks, task.id)
    }
  }
  collect(tasks)
  // Iterating a `Set` includes items added meanwhile, so this reaches all levels.
  for (const id of removed) for (const child of childrenOf.get(id) ?? []) removed.add(child)

  const keep = (list: Task[]): Task[] => {
    const kept: Task[] = []
    for (const task of list) {
      if (removed.has(task.id)) continue
      const subtasks = task.subtasks && keep(task.subtasks)
      kept.push(subtasks === task.subtasks ? task : {...task, subtasks})
    }
    return reuseListIfEqual(list, kept)
  }
  return keep(tasks)
}

type PendingDelete = Pick<PendingUndoDelete, 'kind' | 'entityId' | 'isGone'> | null | undefined

/** Returns whether the record's delete can still be undone. */
export const isPendingDelete = (
  pending: PendingDelete,
  kind: string,
  record: {id: string},
): boolean =>
  pending?.kind === kind &&
  (pending.entityId === record.id || Boolean(pending.isGone?.(record as Task)))

/** Removes the records with a pending delete from a fetched list. */
export function withoutPendingDelete<Item extends {id: string}>(
  kind: RecordKind,
  records: Item[],
  pending: PendingDelete,
): Item[] {
  if (pending?.kind !== kind) return records
  const isGone = (record: Item) => isPendingDelete(pending, kind, record)
  if (kind !== 'task') return records.filter(record => !isGone(record))
  const ids = [pending.entityId, ...records.filter(isGone).map(({id}) => id)]
  return removeFromTaskTree(records as unknown as Task[], ids) as unknown as Item[]
}
