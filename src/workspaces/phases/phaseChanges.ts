import type {WorkspacePhase} from '@/data/types'
import {deviceCrypto} from '@/platform/crypto'
import {isPhaseDone} from '../phaseSchedule'

const EDITED_FIELDS = ['title', 'result', 'dateType', 'datePhase', 'plannedEnd'] as const

/** What the phase editor fills in. */
export type PhaseFields = Pick<WorkspacePhase, (typeof EDITED_FIELDS)[number]>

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
export function findPhaseIndex(phases: readonly WorkspacePhase[], opened: WorkspacePhase): number {
  const same = phases.indexOf(opened)
  return same === -1 ? phases.findIndex(phase => keyOf(phase) === keyOf(opened)) : same
}

/**
 * The phase as the form has it now. Where only others changed a field since the form was `filled`, theirs
 * stays, and so does all that the form doesn't show.
 */
export function mergePhaseEdits(
  phases: readonly WorkspacePhase[],
  opened: WorkspacePhase,
  form: {filled: PhaseFields; fields: PhaseFields},
): WorkspacePhase[] {
  const place = findPhaseIndex(phases, opened)
  return phases.map((phase, index) => {
    if (index !== place) return phase
    const kept = EDITED_FIELDS.filter(
      field => form.fields[field] === form.filled[field] && phase[field] !== opened[field],
    )
    const {result, ...fields} = {
      ...form.fields,
      ...Object.fromEntries(kept.map(field => [field, phase[field]])),
    }
    const {result: _last, ...rest} = phase
    return {...rest, ...fields, ...(result && {result})}
  })
}
