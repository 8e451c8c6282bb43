import {isRecord} from '@/auth/api/errors'
import type {Task} from '@/data/types'
import {mapPreservingIdentity, withItemAt} from './changes'
import {hasSameItems} from './lists'

/**
 * Tasks arrive flat, nested, several times over, before their parents and now and then in circles.
 * Everything that the store holds is a forest in one form: each task once, in the place that its
 * `parentId` names, with a list of subtasks.
 */

/** The forests made here. Nobody changes a list that the store holds, so they stay what they are. */
const forests = new WeakSet<readonly Task[]>()

const isTask = (value: unknown): value is Task => isRecord(value)

const trimmedText = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

const subtasksOf = (task: Task): Task[] => (Array.isArray(task.subtasks) ? task.subtasks : [])

/**
 * Whether `tasks` is a forest because it is `forest` with some tasks changed or left out, all others
 * being in their old places. Costs no more than comparing the two, which is what an edit is worth.
 */
function followsFrom(tasks: readonly Task[], forest: readonly Task[]): boolean {
  if (tasks === forest) return true
  let at = 0
  for (const task of tasks) {
    while (at < forest.length && forest[at] !== task && forest[at]!.id !== task?.id) at += 1
    const before = forest[at]
    if (!before) return false
    at += 1
    if (task === before) continue
    if (task.parentId !== before.parentId || !Array.isArray(task.subtasks)) return false
    if (!followsFrom(task.subtasks, subtasksOf(before))) return false
  }
  return true
}

function isForest(tasks: readonly Task[]): boolean {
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

/** What all copies of one task say together. */
interface Entry {
  task: Task
  /** Some copy says who the parent is, or that there is none; that beats any nesting. */
  isParentStated: boolean
  nestedIn: string | null
}

/** The tasks by id, in the order in which they were first met. */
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

function buildForest(tasks: readonly unknown[]): Task[] {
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
    // Of a circle of parents the task met first keeps its place, and the one closing it is a root.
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
    // A parent that hasn't arrived yet stays named.
    const isWaiting = declared !== null && !entries.has(declared)
    const parentId = parents.get(id) ?? (isWaiting ? declared : null)
    const children = (childIds.get(id) ?? []).map(build)
    const isSettled = Array.isArray(task.subtasks) && hasSameItems(task.subtasks, children)
    return isSettled && task.id === id && task.parentId === parentId
      ? task
      : {...task, id, parentId, subtasks: isSettled ? task.subtasks : children}
  }
  return rootIds.map(build)
}

/**
 * A flat list with each subtask inside the parent that it names. What isn't as simple as that is left to
 * the forest's own rules.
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
  // One that is named twice may lie below itself.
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
 * The tasks as one forest. A task that is in its place already stays the same record. `previous`,
 * the forest that an edit began with, makes this almost free.
 */
export function canonicalizeTaskHierarchy(tasks: unknown, previous?: readonly Task[]): Task[] {
  if (!Array.isArray(tasks)) return []
  const list = tasks as Task[]
  if (forests.has(list)) return list
  const isInForm =
    (previous && forests.has(previous) && followsFrom(list, previous)) || isForest(list)
  // A copy, because the caller may go on filling the list that it handed in.
  return asForest(isInForm ? [...list] : buildForest(list))
}

function asForest(tasks: Task[]): Task[] {
  forests.add(tasks)
  return tasks
}

/** `id` has no blanks around it, so only a longer one can be the same with blanks: most need no trim. */
const hasId = (task: unknown, id: string): boolean =>
  isTask(task) && (task.id === id || (task.id?.length > id.length && trimmedText(task.id) === id))

/**
 * The forest with another root at that place, by default at its end. A task that is as simple as most new
 * ones leaves all others where they are, and a long list needn't be looked through for it.
 */
export function addRoot(tasks: Task[], given: Task, place = tasks.length): Task[] {
  const task = {...given, parentId: given.parentId ?? null, subtasks: subtasksOf(given)}
  const next = [...tasks.slice(0, place), task, ...tasks.slice(place)]
  const isSimple =
    forests.has(tasks) &&
    trimmedText(task.id) === task.id &&
    task.parentId === null &&
    task.subtasks.length === 0 &&
    !findTaskInTree(tasks, task.id) &&
    // One that came before its parent has been waiting for it.
    !tasks.some(({parentId}) => parentId === task.id)
  return isSimple ? asForest(next) : canonicalizeTaskHierarchy(next)
}

function findInForest(tasks: readonly Task[], id: string): Task | undefined {
  for (const task of tasks) if (task.id === id) return task
  for (const {subtasks} of tasks) {
    const found = subtasks!.length > 0 ? findInForest(subtasks!, id) : undefined
    if (found) return found
  }
  return undefined
}

/** The task with that id, one near the roots before a deeper one. */
export function findTaskInTree(
  tasks: readonly Task[] | null | undefined,
  id: unknown,
): Task | undefined {
  const wanted = trimmedText(id)
  if (wanted === '') return undefined
  if (tasks && forests.has(tasks)) return findInForest(tasks, wanted)
  const met = new Set<unknown>()
  let level: readonly Task[] = tasks ?? []
  while (level.length > 0) {
    const found = level.find(task => hasId(task, wanted))
    if (found) return found
    const next: Task[] = []
    for (const task of level) {
      if (!isTask(task) || subtasksOf(task).length === 0) continue
      const key = trimmedText(task.id) || task
      if (met.has(key)) continue
      met.add(key)
      next.push(...subtasksOf(task))
    }
    level = next
  }
  return undefined
}

/**
 * Puts a task in the place of the one with that id, at any depth. It brings its own subtasks: those
 * of the old task are not taken over.
 */
export function replaceTaskInTaskTree(tasks: Task[], id: string, replacement: Task): Task[] {
  const wanted = trimmedText(id)
  if (!findTaskInTree(tasks, wanted)) return [...tasks]
  const put = (task: Task): Task => ({
    ...replacement,
    id: wanted,
    parentId: replacement.parentId ?? task.parentId,
    subtasks: subtasksOf(replacement),
  })
  const place = forests.has(tasks) ? tasks.findIndex(({id}) => id === wanted) : -1
  if (place >= 0) {
    const next = withItemAt(tasks, place, put(tasks[place]!))
    return followsFrom([next[place]!], [tasks[place]!])
      ? asForest(next)
      : canonicalizeTaskHierarchy(next)
  }
  const replace = (task: Task): Task => {
    if (hasId(task, wanted)) return put(task)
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

/** Makes a task the last subtask of its parent, wherever it stood before. */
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
