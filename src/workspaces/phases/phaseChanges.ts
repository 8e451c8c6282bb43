import type {WorkspacePhase} from '@/data/types'
import {isPhaseDone} from '../phaseSchedule'

/** What the phase editor fills in. */
export type PhaseFields = Pick<
  WorkspacePhase,
  'title' | 'result' | 'dateType' | 'datePhase' | 'plannedEnd'
>

/** Phases from elsewhere may have taken the next number. */
function getFreePhaseId(phases: readonly WorkspacePhase[]): string {
  const taken = new Set(phases.map(({id}) => id))
  let number = phases.length
  while (taken.has(`ph-${number}`)) number += 1
  return `ph-${number}`
}

/** At the end of the plan, and under way at once when nothing else is. A project still to be made has no `now`. */
export function addPhase(
  phases: readonly WorkspacePhase[],
  fields: PhaseFields,
  now: Date | null = new Date(),
): WorkspacePhase[] {
  const isWaiting = phases.some(phase => !isPhaseDone(phase))
  const phase: WorkspacePhase = {
    id: getFreePhaseId(phases),
    ...fields,
    ...(isWaiting
      ? {status: 'planned'}
      : {status: 'current', ...(now && {enteredAt: now.toISOString()})}),
  }
  return [...phases, phase]
}

/** Everything else of the phase stays as it is by now. Where two share an id, only the opened one changes. */
export function changePhase(
  phases: readonly WorkspacePhase[],
  opened: WorkspacePhase,
  {result, ...fields}: PhaseFields,
): WorkspacePhase[] {
  const same = phases.indexOf(opened)
  const place = same === -1 ? phases.findIndex(({id}) => id === opened.id) : same
  return phases.map((phase, index) => {
    if (index !== place) return phase
    const {result: _last, ...rest} = phase
    return {...rest, ...fields, ...(result && {result})}
  })
}
