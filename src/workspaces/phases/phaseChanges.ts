import type {WorkspacePhase} from '@/data/types'
import {deviceCrypto} from '@/platform/crypto'
import {isPhaseDone} from '../phaseSchedule'

const EDITED_FIELDS = ['title', 'result', 'dateType', 'datePhase', 'plannedEnd'] as const

/** The fields of the phase editor. */
export type PhaseFields = Pick<WorkspacePhase, (typeof EDITED_FIELDS)[number]>

/**
 * Returns the ID of a new phase. In a stored workspace it includes a UUID, because two devices may add a
 * phase at the same time, and with equal IDs one would overwrite the other.
 */
const createPhaseId = (index: number, isStored: boolean): string =>
  isStored ? `ph-${index}-${deviceCrypto.randomUUID()}` : `ph-${index}`

/**
 * Appends a phase. It becomes the current one if all others are completed. For a workspace draft, `now` is
 * null.
 */
export function addPhase(
  phases: readonly WorkspacePhase[],
  fields: PhaseFields,
  now: Date | null = new Date(),
): WorkspacePhase[] {
  const hasOpenPhase = phases.some(phase => !isPhaseDone(phase))
  const phase: WorkspacePhase = {
    id: createPhaseId(phases.length, now !== null),
    ...fields,
    ...(hasOpenPhase
      ? {status: 'planned'}
      : {status: 'current', ...(now && {enteredAt: now.toISOString()})}),
  }
  return [...phases, phase]
}

/** Old phases may have no ID, or share one. */
const keyOf = ({id, title}: WorkspacePhase) => id ?? title

/** Returns the current index of the phase that was opened; -1 when it was deleted. */
export function findPhaseIndex(phases: readonly WorkspacePhase[], opened: WorkspacePhase): number {
  const exactIndex = phases.indexOf(opened)
  return exactIndex === -1 ? phases.findIndex(phase => keyOf(phase) === keyOf(opened)) : exactIndex
}

/**
 * Applies the form to the phase. Fields that only others have changed since the form was opened keep their
 * new values, as do fields that aren't in the form.
 */
export function mergePhaseEdits(
  phases: readonly WorkspacePhase[],
  opened: WorkspacePhase,
  form: {filled: PhaseFields; fields: PhaseFields},
): WorkspacePhase[] {
  const editedIndex = findPhaseIndex(phases, opened)
  return phases.map((phase, index) => {
    if (index !== editedIndex) return phase
    const changedByOthers = EDITED_FIELDS.filter(
      field => form.fields[field] === form.filled[field] && phase[field] !== opened[field],
    )
    const {result, ...fields} = {
      ...form.fields,
      ...Object.fromEntries(changedByOthers.map(field => [field, phase[field]])),
    }
    const {result: _last, ...rest} = phase
    return {...rest, ...fields, ...(result && {result})}
  })
}
