import type {ProposedSubtask, TaskHelpStep} from './run'

/** Which proposed subtasks are taken: one that needs another is never taken without it. */

type Subtasks = readonly ProposedSubtask[]
type Ids = readonly string[]

const idsOf = (subtasks: Subtasks) => subtasks.map(({id}) => id)

/** The other subtasks of the list that each of them needs. */
function readNeeds(subtasks: Subtasks): ReadonlyMap<string, Ids> {
  const known = new Set(idsOf(subtasks))
  return new Map(
    subtasks.map(({id, dependsOn}) => [
      id,
      dependsOn.filter(other => other !== id && known.has(other)),
    ]),
  )
}

/** Everything that can be reached from one, itself included. A circle ends by itself. */
function reach(start: string, next: (id: string) => Ids): ReadonlySet<string> {
  const reached = new Set([start])
  // A set also walks through what is added meanwhile.
  for (const id of reached) for (const other of next(id)) reached.add(other)
  return reached
}

export function toggleTaskHelpSubtaskSelection(
  selected: Ids,
  tappedId: string,
  subtasks: Subtasks,
): string[] {
  const ids = idsOf(subtasks)
  const needs = readNeeds(subtasks)
  const selection = new Set(selected)
  if (selection.has(tappedId)) {
    const neededBy = (id: string) => ids.filter(other => needs.get(other)!.includes(id))
    for (const id of reach(tappedId, neededBy)) selection.delete(id)
  } else if (needs.has(tappedId)) {
    for (const id of reach(tappedId, id => needs.get(id)!)) selection.add(id)
  }
  return ids.filter(id => selection.has(id))
}

export function pruneTaskHelpSubtaskSelection(selected: Ids, subtasks: Subtasks): string[] {
  const needs = readNeeds(subtasks)
  const kept = idsOf(subtasks).filter(id => selected.includes(id))
  const complete = kept.filter(id => needs.get(id)!.every(other => kept.includes(other)))
  return complete.length === kept.length ? kept : pruneTaskHelpSubtaskSelection(complete, subtasks)
}

/** The titles of what a step depends on; one text stands for all that can't be found. */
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
