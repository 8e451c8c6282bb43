import type {WorkspacePhase} from '@/data/types'
import {deviceCrypto} from '@/platform/crypto'
import {isPhaseDone} from '../phaseSchedule'

/** What the phase editor fills in. */
export type PhaseFields = Pick<
  WorkspacePhase,
  'title' | 'result' | 'dateType' | 'datePhase' | 'plannedEnd'
>

/**
 * In a stored project somebody may add a phase at the same moment, or without a connection: with the
 * number alone both would get one id, and one phase would take the other's place.
 */
const createPhaseId = (place: number, isStored: boolean): string =>
  isStored ? `ph-${place}-${deviceCrypto.randomUUID()}` : `ph-${place}`

/** At the end of the plan, and under way at once when nothing else is. A project still to be made has no `now`. */
export function addPhase(
  phases: readonly WorkspacePhase[],
  fields: PhaseFields,
  now: Date | null = new Date(),
): WorkspacePhase[] {
  const isWaiting = phases.some(phase => !isPhaseDone(phase))
  const phase: WorkspacePhase = {
    id: createPhaseId(phases.length, now !== null),
    ...fields,
    ...(isWaiting
      ? {status: 'planned'}
      : {status: 'current', ...(now && {enteredAt: now.toISOString()})}),
  }
  return [...phases, phase]
}

/** Phases of old records may lack an id, or share one. */
const keyOf = ({id, title}: WorkspacePhase) => id ?? title

/** Where the opened phase stands by now; -1 when it is gone. */
export function findPhasePlace(phases: readonly WorkspacePhase[], opened: WorkspacePhase): number {
  const same = phases.indexOf(opened)
  return same === -1 ? phases.findIndex(phase => keyOf(phase) === keyOf(opened)) : same
}

/** Everything else of the phase stays as it is by now. */
export function changePhase(
  phases: readonly WorkspacePhase[],
  opened: WorkspacePhase,
  {result, ...fields}: PhaseFields,
): WorkspacePhase[] {
  const place = findPhasePlace(phases, opened)
  return phases.map((phase, index) => {
    if (index !== place) return phase
    const {result: _last, ...rest} = phase
    return {...rest, ...fields, ...(result && {result})}
  })
}
