import type {PhaseType, WorkspacePhase} from '@/data/types'
import {getEffectivePhasePlannedEnd} from '../phaseSchedule'
import type {PhaseFields} from './phaseChanges'

export interface PhaseForm {
  title: string
  result: string
  /** May be a value unknown to the app until the user chooses a unit. */
  unit: PhaseType
  /** At most two digits. */
  amount: string
  plannedEnd: string | null
}

/** Returns the form's initial values. `index` is the phase's index, or the index that a new one will have. */
export const fillPhaseForm = (phase: WorkspacePhase | null, index: number): PhaseForm => ({
  title: phase?.title ?? '',
  result: phase?.result ?? '',
  unit: phase?.dateType ?? 'week',
  amount: String(Math.max(1, phase?.datePhase ?? index + 1)),
  plannedEnd: phase && getEffectivePhasePlannedEnd(phase),
})

export const parseAmount = (typed: string): string => typed.replace(/\D/g, '').slice(0, 2)

export const isPhaseFormValid = ({title, amount}: PhaseForm): boolean =>
  title.trim() !== '' && Number(amount) > 0

export function toPhaseFields({title, result, unit, amount, plannedEnd}: PhaseForm): PhaseFields {
  const trimmedResult = result.trim()
  return {
    title: title.trim(),
    ...(trimmedResult && {result: trimmedResult}),
    dateType: unit,
    datePhase: Math.max(1, Number(amount)),
    plannedEnd,
  }
}
