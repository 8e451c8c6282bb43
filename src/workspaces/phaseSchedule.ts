import type {WorkspacePhase} from '@/data/types'
import {addDays, startOfDay, toLocalDateInput} from '@/i18n/dates'

/** When a project's phases begin and end, which one is under way, and what completing it changes. */

type Phases = readonly WorkspacePhase[]
type PhaseDateValue = Date | string | null | undefined

/** "YYYY-MM-DD" of the local day. */
export const toPhaseDate = (date: Date): string => toLocalDateInput(date)

/** The day's local midnight. Nothing else than a written phase date counts, and no 30 February. */
export function fromPhaseDate(value: PhaseDateValue): Date | null {
  if (!value) return null
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : startOfDay(value)
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(value)
  if (!parts) return null
  const date = new Date(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]))
  return toPhaseDate(date) === value ? date : null
}

/** Null says that there is no end, though an older field may name one. */
export const getEffectivePhasePlannedEnd = ({plannedEnd, dueDate}: WorkspacePhase): string | null =>
  plannedEnd === undefined ? (dueDate ?? null) : plannedEnd

const getOwnStart = ({plannedStart, startDate}: WorkspacePhase): string | null | undefined =>
  plannedStart === undefined ? startDate : plannedStart

/** The local day of a project's creation. */
function readStart(value: Exclude<PhaseDateValue, null | undefined>): string | null {
  const day = fromPhaseDate(value) ?? new Date(value)
  return Number.isNaN(day.getTime()) ? null : toPhaseDate(day)
}

/** A phase begins on the day after the one before it, and the first one with the project. */
export function getDerivedPhasePlannedStart(
  phases: Phases,
  index: number,
  workspaceStart?: PhaseDateValue,
): string | null {
  const phase = phases[index]
  if (!phase) return null
  if (phase.plannedStart !== undefined) return phase.plannedStart
  const before = phases[index - 1]
  const endBefore = before && fromPhaseDate(getEffectivePhasePlannedEnd(before))
  if (endBefore) return toPhaseDate(addDays(endBefore, 1))
  const start = !before && workspaceStart ? readStart(workspaceStart) : null
  return start ?? phase.startDate ?? null
}

export const isPhaseDone = ({status, completedAt}: WorkspacePhase): boolean =>
  status === 'done' || Boolean(completedAt)

const isOpen = (phase: WorkspacePhase) => !isPhaseDone(phase)

/** The one under way, else the next in line. */
export const findActivePhase = (phases: Phases): WorkspacePhase | undefined =>
  phases.find(phase => phase.status === 'current' && isOpen(phase)) ?? phases.find(isOpen)

export function isPhaseCompletable(phases: Phases, phaseId: string | undefined): boolean {
  const active = findActivePhase(phases)
  return active !== undefined && active.id === phaseId
}

/** On its last day a phase isn't late yet. */
export function isPhaseOverdue(phase: WorkspacePhase, now = new Date()): boolean {
  const end = isPhaseDone(phase) ? null : fromPhaseDate(getEffectivePhasePlannedEnd(phase))
  return end !== null && end < startOfDay(now)
}

type PhaseScheduleState = 'completed' | 'overdue' | 'scheduled' | 'unscheduled'

export function getPhaseScheduleState(phase: WorkspacePhase, now = new Date()): PhaseScheduleState {
  if (isPhaseDone(phase)) return 'completed'
  if (isPhaseOverdue(phase, now)) return 'overdue'
  const hasDates = getEffectivePhasePlannedEnd(phase) !== null || Boolean(getOwnStart(phase))
  return hasDates ? 'scheduled' : 'unscheduled'
}

export function formatPhaseDate(value: PhaseDateValue, locale = 'en-US'): string {
  const date = fromPhaseDate(value)
  return date
    ? date.toLocaleDateString(locale, {day: 'numeric', month: 'short', year: 'numeric'})
    : ''
}

export const getPhaseScheduleLabel = (
  phase: WorkspacePhase,
  locale = 'en-US',
  start: PhaseDateValue = getOwnStart(phase),
): string =>
  [start, getEffectivePhasePlannedEnd(phase)]
    .map(date => formatPhaseDate(date, locale))
    .filter(Boolean)
    .join(' – ')

/** Ends the phase under way and begins the next open one after it. Any other phase can't be completed. */
export function completePhaseLifecycle(
  phases: Phases,
  phaseId: string | undefined,
  now: Date | string = new Date(),
): WorkspacePhase[] {
  const at = typeof now === 'string' ? now : now.toISOString()
  if (!isPhaseCompletable(phases, phaseId)) return [...phases]
  // Not by the id: phases of old records may lack one, or share it with a phase that is done.
  const place = phases.indexOf(findActivePhase(phases)!)
  const next = phases.findIndex((phase, index) => index > place && isOpen(phase))
  return phases.map((phase, index) => {
    if (index === place) return {...phase, status: 'done', completedAt: at, closedAt: at}
    if (index === next) return {...phase, status: 'current', enteredAt: at}
    return phase.status === 'current' ? {...phase, status: 'planned'} : phase
  })
}
