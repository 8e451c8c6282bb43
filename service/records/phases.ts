import {isDeepStrictEqual} from 'node:util'
import {isObject} from '../payload'
import type {Fields} from './table'

/** The fields that describe a phase's progress. They are merged together. */
const PROGRESS_FIELDS = ['status', 'enteredAt', 'completedAt', 'closedAt']

function rankOf({status, completedAt}: Fields): number {
  if (status === 'done' || completedAt) return 2
  return status === 'current' ? 1 : 0
}

const progressOf = (phase: Fields): Fields =>
  Object.fromEntries(PROGRESS_FIELDS.flatMap(name => (name in phase ? [[name, phase[name]]] : [])))

/**
 * Adds a copy of the phase to itself. The app sends it back with its edits, and the service uses it as the
 * base of a three-way merge.
 */
export const withMergeBase = (phase: Fields): Fields => ({...phase, asRead: phase})

function changedPhase(storedPhase: Fields | undefined, {asRead, ...sent}: Fields): Fields {
  if (!storedPhase || !isObject(asRead)) return sent
  const names = Object.keys({...storedPhase, ...sent})
  const isChanged = (name: string) => !isDeepStrictEqual(sent[name], asRead[name])
  return Object.fromEntries(
    names.flatMap(name => {
      const phase = isChanged(name) ? sent : storedPhase
      return name in phase ? [[name, phase[name]]] : []
    }),
  )
}

/**
 * Merges the phases sent by the app, which may be based on an older list. Phases are never reopened or
 * deleted, so a phase that is missing or has less progress is outdated.
 */
export function mergePhases(stored: readonly Fields[], sent: readonly Fields[]): Fields[] {
  const storedById = new Map(stored.map(phase => [phase.id, phase]))
  const merged = sent.map(sentPhase => {
    const storedPhase = storedById.get(sentPhase.id)
    const phase = changedPhase(storedPhase, sentPhase)
    return storedPhase && rankOf(storedPhase) > rankOf(phase)
      ? {...phase, ...progressOf(storedPhase)}
      : phase
  })
  const sentIds = new Set(sent.map(({id}) => id))
  return [...merged, ...stored.filter(({id}) => !sentIds.has(id))]
}
