import {isRecord} from '@/auth/api/errors'
import type {Task} from '@/data/types'
import {mapPreservingIdentity, withItemAt} from './changes'
import {hasSameItems} from './lists'

/**
 * Builds the task tree. Responses contain tasks as flat lists or nested, with duplicates, missing parents and
 * sometimes cycles. The store only holds canonical trees: each task once, below the task in its `parentId`,
 * with a `subtasks` array.
 */

/** Lists known to be canonical. The store's lists are immutable, so they stay canonical. */
const canonicalTrees = new WeakSet<readonly Task[]>()

const isTask = (value: unknown): value is Task => isRecord(value)

const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const subtasksOf = (task: Task): Task[] => (Array.isArray(task.subtasks) ? task.subtasks : [])

/**
 * Returns whether `tasks` is canonical because it is `forest` with only some tasks changed or removed. This
 * is much faster than checking the whole tree after each edit.
 */
function isEditOf(tasks: readonly Task[], forest: readonly Task[]): boolean {
  if (tasks === forest) return true
  let at = 0
  for (const task of tasks) {
    while (at < forest.length && forest[at] !== task && forest[at]!.id !== task?.id) at += 1
    const before = forest[at]
    if (!before) return false
    at += 1
    if (task === before) continue
    if (task.parentId !== before.parentId || !Array.isArray(task.subtasks)) return false
    if (!isEditOf(task.subtasks, subtasksOf(before))) return false
  }
  return true
}

function isCanonical(tasks: readonly Task[]): boolean {
  const ids = new Set<string>()
  const missingParents: string[] = []
  const areInPlace = (list: readonly Task[], parentId: string | null): boolean =>
    list.every(task => {
      const id = isTask(task) ? task.id : null
      if (!id || trimmedText(id) !== id || ids.has(id) || !Array.isArray(task.subtasks))
        return false
      ids.add(id)
      if (parentId === null && typeof task.parentId === 'string') {
        if (!task.parentId || task.parentId.trim() !== task.parentId) return false
        missingParents.push(task.parentId)
      } else if (task.parentId !== parentId) return false
      return task.subtasks.length === 0 || areInPlace(task.subtasks, id)
    })
  return areInPlace(tasks, null) && missingParents.every(id => !ids.has(id))
}

/** The merged copies of one task. */
interface Entry {
  task: Task
  /** True when a copy has a `parentId`, null included. It takes precedence over the nesting. */
  isParentStated: boolean
  nestedIn: string | null
}

/** Collects the tasks by ID, in order of first appearance. */
function collectEntries(tasks: readonly unknown[]): Map<string, Entry> {
  const entries = new Map<string, Entry>()
  const walked = new Set<Task>()
  const enclosing = new Set<string>()

  const walk = (list: readonly unknown[], parentId: string | null) => {
    for (const task of list) {
      const id = isTask(task) ? trimmedText(task.id) : ''
      if (!isTask(task) || id === '') continue
      let entry = entries.get(id)
      if (!entry) {
        entry = {task, isParentStated: false, nestedIn: null}
        entries.set(id, entry)
      } else if (entry.task !== task) entry.task = {...entry.task, ...task}
      if (task.parentId === null || typeof task.parentId === 'string') entry.isParentStated = true
      else if (parentId !== id) entry.nestedIn ??= parentId

      if (subtasksOf(task).length === 0 || walked.has(task) || enclosing.has(id)) continue
      walked.add(task)
      enclosing.add(id)
      walk(subtasksOf(task), id)
      enclosing.delete(id)
    }
  }
  walk(tasks, null)
  return entries
}

function buildTree(tasks: readonly unknown[]): Task[] {
  const entries = collectEntries(tasks)
  const parents = new Map<string, string>()
  const childIds = new Map<string, string[]>()
  const rootIds: string[] = []
  const declaredParent = ({task, isParentStated, nestedIn}: Entry) =>
    isParentStated ? trimmedText(task.parentId) || null : nestedIn
  const leadsTo = (from: string, id: string) => {
    for (let at: string | undefined = from; at !== undefined; at = parents.get(at))
      if (at === id) return true
    return false
  }

  for (const [id, entry] of entries) {
    const parentId = declaredParent(entry)
    // Breaks a cycle of parents: the last task in it becomes a root.
    if (parentId === null || !entries.has(parentId) || leadsTo(parentId, id)) {
      rootIds.push(id)
      continue
    }
    parents.set(id, parentId)
    const siblings = childIds.get(parentId)
    if (siblings) siblings.push(id)
    else childIds.set(parentId, [id])
  }

  const build = (id: string): Task => {
    const entry = entries.get(id)!
    const {task} = entry
    const declared = declaredParent(entry)
    // Keeps the `parentId` of a parent that hasn't been loaded yet.
    const isParentMissing = declared !== null && !entries.has(declared)
    const parentId = parents.get(id) ?? (isParentMissing ? declared : null)
    const children = (childIds.get(id) ?? []).map(build)
    const isSettled = Array.isArray(task.subtasks) && hasSameItems(task.subtasks, children)
    return isSettled && task.id === id && task.parentId === parentId
      ? task
      : {...task, id, parentId, subtasks: isSettled ? task.subtasks : children}
  }
  return rootIds.map(build)
}

/**
 * Nests a flat list by `parentId`. A list with any irregularity is returned unchanged, for
 * `canonicalizeTaskHierarchy`.
 */
export function nestSubtasks(tasks: Task[]): Task[] {
  const childrenOf = new Map<string, Task[]>()
  for (const task of tasks) {
    if (task.subtasks?.length !== 0) return tasks
    const siblings = task.parentId && childrenOf.get(task.parentId)
    if (siblings) siblings.push(task)
    else if (task.parentId) childrenOf.set(task.parentId, [task])
  }
  if (childrenOf.size === 0) return tasks
  const withChildren = tasks.filter(({id}) => childrenOf.has(id))
  const parents = new Set(withChildren.map(({id}) => id))
  // With duplicate IDs a task could be below itself.
  if (parents.size < withChildren.length) return tasks
  let placed = 0
  const nest = (task: Task): Task => {
    placed += 1
    const children = parents.has(task.id) && childrenOf.get(task.id)
    return children ? {...task, subtasks: children.map(nest)} : task
  }
  const roots = tasks.filter(({parentId}) => !parentId || !parents.has(parentId)).map(nest)
  return placed === tasks.length ? roots : tasks
}

/**
 * Returns the tasks as a canonical tree. Tasks that are already in place stay the same objects. Passing the
 * tree before an edit as `previous` makes this fast.
 */
export function canonicalizeTaskHierarchy(tasks: unknown, previous?: readonly Task[]): Task[] {
  if (!Array.isArray(tasks)) return []
  const list = tasks as Task[]
  if (canonicalTrees.has(list)) return list
  const isAlreadyCanonical =
    (previous && canonicalTrees.has(previous) && isEditOf(list, previous)) || isCanonical(list)
  // Copies the list, because the caller could change its own list later.
  return markCanonical(isAlreadyCanonical ? [...list] : buildTree(list))
}

function markCanonical(tasks: Task[]): Task[] {
  canonicalTrees.add(tasks)
  return tasks
}

/** `id` is already trimmed, so only a longer ID needs trimming. */
const hasId = (task: unknown, id: string): boolean =>
  isTask(task) && (task.id === id || (task.id?.length > id.length && trimmedText(task.id) === id))

/**
 * Adds a root task, by default at the end. A new task without parent and subtasks needs no check of the whole
 * tree.
 */
export function addRoot(tasks: Task[], given: Task, index = tasks.length): Task[] {
  const task = {...given, parentId: given.parentId ?? null, subtasks: subtasksOf(given)}
  const next = [...tasks.slice(0, index), task, ...tasks.slice(index)]
  const isSimple =
    canonicalTrees.has(tasks) &&
    trimmedText(task.id) === task.id &&
    task.parentId === null &&
    task.subtasks.length === 0 &&
    !findTaskInTree(tasks, task.id) &&
    // A subtask loaded before its parent must now be moved below it.
    !tasks.some(({parentId}) => parentId === task.id)
  return isSimple ? markCanonical(next) : canonicalizeTaskHierarchy(next)
}

function findInCanonicalTree(tasks: readonly Task[], id: string): Task | undefined {
  for (const task of tasks) if (task.id === id) return task
  for (const {subtasks} of tasks) {
    const found = subtasks!.length > 0 ? findInCanonicalTree(subtasks!, id) : undefined
    if (found) return found
  }
  return undefined
}

/** Finds a task by ID, breadth first. */
export function findTaskInTree(
  tasks: readonly Task[] | null | undefined,
  id: unknown,
): Task | undefined {
  const trimmedId = trimmedText(id)
  if (trimmedId === '') return undefined
  if (tasks && canonicalTrees.has(tasks)) return findInCanonicalTree(tasks, trimmedId)
  const visited = new Set<unknown>()
  let level: readonly Task[] = tasks ?? []
  while (level.length > 0) {
    const found = level.find(task => hasId(task, trimmedId))
    if (found) return found
    const next: Task[] = []
    for (const task of level) {
      if (!isTask(task) || subtasksOf(task).length === 0) continue
      const key = trimmedText(task.id) || task
      if (visited.has(key)) continue
      visited.add(key)
      next.push(...subtasksOf(task))
    }
    level = next
  }
  return undefined
}

/** Replaces the task with this ID at any depth, including its subtasks. */
export function replaceTaskInTaskTree(tasks: Task[], id: string, replacement: Task): Task[] {
  const trimmedId = trimmedText(id)
  if (!findTaskInTree(tasks, trimmedId)) return [...tasks]
  const createReplacement = (task: Task): Task => ({
    ...replacement,
    id: trimmedId,
    parentId: replacement.parentId ?? task.parentId,
    subtasks: subtasksOf(replacement),
  })
  const index = canonicalTrees.has(tasks) ? tasks.findIndex(({id}) => id === trimmedId) : -1
  if (index >= 0) {
    const next = withItemAt(tasks, index, createReplacement(tasks[index]!))
    return isEditOf([next[index]!], [tasks[index]!])
      ? markCanonical(next)
      : canonicalizeTaskHierarchy(next)
  }
  const replace = (task: Task): Task => {
    if (hasId(task, trimmedId)) return createReplacement(task)
    if (!isTask(task) || subtasksOf(task).length === 0) return task
    const subtasks = mapPreservingIdentity(subtasksOf(task), replace)
    return subtasks === task.subtasks ? task : {...task, subtasks}
  }
  return canonicalizeTaskHierarchy(mapPreservingIdentity(tasks, replace), tasks)
}

function withoutTask(tasks: Task[], id: string): Task[] {
  const kept = tasks.some(task => hasId(task, id)) ? tasks.filter(task => !hasId(task, id)) : tasks
  return mapPreservingIdentity(kept, task => {
    if (!isTask(task) || subtasksOf(task).length === 0) return task
    const subtasks = withoutTask(subtasksOf(task), id)
    return subtasks === task.subtasks ? task : {...task, subtasks}
  })
}

/** Moves or adds a task as the last subtask of its parent. */
export function attachSubtaskToTaskTree(tasks: Task[], parentId: unknown, subtask: Task): Task[] {
  const parent = trimmedText(parentId)
  const id = trimmedText(subtask.id)
  if (id === '' || id === parent || !findTaskInTree(tasks, parent)) return [...tasks]
  let isAttached = false
  const attach = (task: Task): Task => {
    if (isAttached || !isTask(task)) return task
    if (hasId(task, parent)) {
      isAttached = true
      return {...task, subtasks: [...subtasksOf(task), {...subtask, id, parentId: parent}]}
    }
    if (subtasksOf(task).length === 0) return task
    const subtasks = mapPreservingIdentity(subtasksOf(task), attach)
    return subtasks === task.subtasks ? task : {...task, subtasks}
  }
  return mapPreservingIdentity(withoutTask(tasks, id), attach)
}
