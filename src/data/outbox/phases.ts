import type {WorkspacePhase} from '../types'
import {isSameLocalValue} from './queue'

type Phases = readonly WorkspacePhase[]

const findPhase = (phases: Phases, {id}: WorkspacePhase) => phases.find(phase => phase.id === id)
/** Returns whether all phases have unique IDs. Those of old records may not. */
const haveUniqueIds = (phases: Phases) => new Set(phases.map(({id}) => id)).size === phases.length

function getChanges(before: WorkspacePhase, after: WorkspacePhase) {
  const names = Object.keys({...before, ...after}) as (keyof WorkspacePhase)[]
  const changed = names.filter(name => !isSameLocalValue(before[name], after[name]))
  return Object.fromEntries(changed.map(name => [name, after[name]]))
}

/**
 * Requests replace all phases of a workspace, but other users may have edited them. So only the local
 * changes, from `before` to `after`, are applied to the current phases.
 */
export function rebasePhases(currentPhases: Phases, before: Phases, after: Phases): Phases {
  if (![currentPhases, before, after].every(haveUniqueIds)) return after
  const editedPhases = after.flatMap(phase => {
    const [currentPhase, previousPhase] = [
      findPhase(currentPhases, phase),
      findPhase(before, phase),
    ]
    const changes = previousPhase && getChanges(previousPhase, phase)
    if (currentPhase && previousPhase) return {...currentPhase, ...changes}
    // The phase doesn't exist on the service, because its creation was refused, and this edit doesn't change
    // it.
    return changes && Object.keys(changes).length === 0 ? [] : phase
  })
  const addedElsewhere = currentPhases.filter(
    phase => !findPhase(before, phase) && !findPhase(after, phase),
  )
  return [...editedPhases, ...addedElsewhere]
}
