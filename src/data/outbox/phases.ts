import type {WorkspacePhase} from '../types'
import {isSameLocalValue} from './queue'

type Phases = readonly WorkspacePhase[]

const findIn = (phases: Phases, {id}: WorkspacePhase) => phases.find(phase => phase.id === id)
/** Phases of old records may lack an id, or share one. */
const canTellApart = (phases: Phases) => new Set(phases.map(({id}) => id)).size === phases.length

function changesOf(before: WorkspacePhase, after: WorkspacePhase) {
  const names = Object.keys({...before, ...after}) as (keyof WorkspacePhase)[]
  const changed = names.filter(name => !isSameLocalValue(before[name], after[name]))
  return Object.fromEntries(changed.map(name => [name, after[name]]))
}

/**
 * A project's phases travel as one list, and others may have worked in it since. So only what was changed
 * here, from `before` to `after`, is laid over the phases of now.
 */
export function rebasePhases(now: Phases, before: Phases, after: Phases): Phases {
  if (![now, before, after].every(canTellApart)) return after
  const own = after.flatMap(phase => {
    const [theirs, old] = [findIn(now, phase), findIn(before, phase)]
    const changes = old && changesOf(old, phase)
    if (theirs && old) return {...theirs, ...changes}
    // The service has refused the change that added it, and this one says nothing of it.
    return changes && Object.keys(changes).length === 0 ? [] : phase
  })
  const addedElsewhere = now.filter(phase => !findIn(before, phase) && !findIn(after, phase))
  return [...own, ...addedElsewhere]
}
