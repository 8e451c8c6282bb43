import {isDeepStrictEqual} from 'node:util'
import {isObject} from '../payload'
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
 * The app sends back whatever it got with a phase. So each goes out with a copy of itself, which tells what
 * its device changed from what others did while the list was on its way.
 */
export const withMergeBase = (phase: Fields): Fields => ({...phase, asRead: phase})

function changedPhase(ours: Fields | undefined, {asRead, ...sent}: Fields): Fields {
  if (!ours || !isObject(asRead)) return sent
  const names = Object.keys({...ours, ...sent})
  const isChanged = (name: string) => !isDeepStrictEqual(sent[name], asRead[name])
  return Object.fromEntries(
    names.flatMap(name => {
      const phase = isChanged(name) ? sent : ours
      return name in phase ? [[name, phase[name]]] : []
    }),
  )
}

/**
 * The app sends all phases of a project at once, and the list may be older than what somebody else did
 * since. No phase is ever reopened or taken away, so one that is behind ours, or missing, is only late.
 */
export function mergePhases(stored: readonly Fields[], sent: readonly Fields[]): Fields[] {
  const storedById = new Map(stored.map(phase => [phase.id, phase]))
  const merged = sent.map(sentPhase => {
    const ours = storedById.get(sentPhase.id)
    const phase = changedPhase(ours, sentPhase)
    return ours && rankOf(ours) > rankOf(phase) ? {...phase, ...progressOf(ours)} : phase
  })
  const sentIds = new Set(sent.map(({id}) => id))
  return [...merged, ...stored.filter(({id}) => !sentIds.has(id))]
}
