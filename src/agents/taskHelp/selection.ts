import type {ProposedSubtask, TaskHelpStep} from './run'

/** Selection of proposed subtasks. A subtask is never selected without its dependencies. */

type Subtasks = readonly ProposedSubtask[]
type Ids = readonly string[]

const getIds = (subtasks: Subtasks) => subtasks.map(({id}) => id)

/** Maps each subtask's ID to its dependencies in the list. */
function getDependencies(subtasks: Subtasks): ReadonlyMap<string, Ids> {
  const known = new Set(getIds(subtasks))
  return new Map(
    subtasks.map(({id, dependsOn}) => [
      id,
      dependsOn.filter(other => other !== id && known.has(other)),
    ]),
  )
}

/** Returns `start` and all IDs that can be reached from it. Cycles are allowed. */
function collectReachable(start: string, next: (id: string) => Ids): ReadonlySet<string> {
  const reached = new Set([start])
  // Iterating over a set includes items that are added during the loop.
  for (const id of reached) for (const other of next(id)) reached.add(other)
  return reached
}

export function toggleTaskHelpSubtaskSelection(
  selected: Ids,
  tappedId: string,
  subtasks: Subtasks,
): string[] {
  const ids = getIds(subtasks)
  const dependencies = getDependencies(subtasks)
  const selection = new Set(selected)
  if (selection.has(tappedId)) {
    const getDependents = (id: string) => ids.filter(other => dependencies.get(other)!.includes(id))
    for (const id of collectReachable(tappedId, getDependents)) selection.delete(id)
  } else if (dependencies.has(tappedId)) {
    for (const id of collectReachable(tappedId, id => dependencies.get(id)!)) selection.add(id)
  }
  return ids.filter(id => selection.has(id))
}

export function pruneTaskHelpSubtaskSelection(selected: Ids, subtasks: Subtasks): string[] {
  const dependencies = getDependencies(subtasks)
  const kept = getIds(subtasks).filter(id => selected.includes(id))
  const complete = kept.filter(id => dependencies.get(id)!.every(other => kept.includes(other)))
  return complete.length === kept.length ? kept : pruneTaskHelpSubtaskSelection(complete, subtasks)
}

/** Returns the titles of a step's dependencies, with one label for all that can't be found. */
export function resolveTaskHelpDependencyLabels(
  ids: Ids | null | undefined,
  steps: readonly Pick<TaskHelpStep, 'id' | 'title'>[],
  unknownLabel: string,
): string[] {
  const labels = (ids ?? [])
    .map(id => id.trim())
    .filter(Boolean)
    .map(id => steps.find(step => step.id === id)?.title.trim() || unknownLabel.trim())
  return [...new Set(labels)].filter(Boolean)
}
