import type {Fields} from './table'

/** How far a phase has come; these fields say so together. */
const PROGRESS = ['status', 'enteredAt', 'completedAt', 'closedAt']

function rankOf({status, completedAt}: Fields): number {
  if (status === 'done' || completedAt) return 2
  return status === 'current' ? 1 : 0
}

const progressOf = (phase: Fields): Fields =>
  Object.fromEntries(PROGRESS.flatMap(name => (name in phase ? [[name, phase[name]]] : [])))

/**
 * The app sends all phases of a project at once, and the list may be older than what somebody else did
 * since. No phase is ever reopened or taken away, so one that is behind ours, or missing, is only late.
 */
export function mergePhases(stored: readonly Fields[], sent: readonly Fields[]): Fields[] {
  const storedById = new Map(stored.map(phase => [phase.id, phase]))
  const merged = sent.map(phase => {
    const ours = storedById.get(phase.id)
    return ours && rankOf(ours) > rankOf(phase) ? {...phase, ...progressOf(ours)} : phase
  })
  const sentIds = new Set(sent.map(({id}) => id))
  return [...merged, ...stored.filter(({id}) => !sentIds.has(id))]
}
