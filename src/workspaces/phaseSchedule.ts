import type {WorkspacePhase} from '@/data/types'
import {addDays, startOfDay, toLocalDateInput} from '@/i18n/dates'

/** Start and end dates of a workspace's phases, the current phase, and its completion. */

type Phases = readonly WorkspacePhase[]
type PhaseDateValue = Date | string | null | undefined

/** Returns the local date as "YYYY-MM-DD". */
export const toPhaseDate = (date: Date): string => toLocalDateInput(date)

/**
 * Returns the date at local midnight; null for other formats and dates that don't exist, such as 30
 * February.
 */
export function fromPhaseDate(value: PhaseDateValue): Date | null {
  if (!value) return null
  if (value instanceof Date) return Number.isNaN(value.getTime()) ? null : startOfDay(value)
  const parts = /^(\d{4})-(\d{2})-(\d{2})$/.exec(value)
  if (!parts) return null
  const date = new Date(Number(parts[1]), Number(parts[2]) - 1, Number(parts[3]))
  return toPhaseDate(date) === value ? date : null
}

/** Returns the phase's end date. `plannedEnd: null` means no end, even if the older `dueDate` is set. */
export const getEffectivePhasePlannedEnd = ({plannedEnd, dueDate}: WorkspacePhase): string | null =>
  plannedEnd === undefined ? (dueDate ?? null) : plannedEnd

const getPlannedStart = ({plannedStart, startDate}: WorkspacePhase): string | null | undefined =>
  plannedStart === undefined ? startDate : plannedStart

/** Returns the local date on which a workspace was created. */
function toLocalDate(value: Exclude<PhaseDateValue, null | undefined>): string | null {
  const day = fromPhaseDate(value) ?? new Date(value)
  return Number.isNaN(day.getTime()) ? null : toPhaseDate(day)
}

/**
 * Returns a phase's start date: the day after the previous phase's end, or the workspace's start for the
 * first one.
 */
export function getDerivedPhasePlannedStart(
  phases: Phases,
  index: number,
  workspaceStart?: PhaseDateValue,
): string | null {
  const phase = phases[index]
  if (!phase) return null
  if (phase.plannedStart !== undefined) return phase.plannedStart
  const previous = phases[index - 1]
  const previousEnd = previous && fromPhaseDate(getEffectivePhasePlannedEnd(previous))
  if (previousEnd) return toPhaseDate(addDays(previousEnd, 1))
  const start = !previous && workspaceStart ? toLocalDate(workspaceStart) : null
  return start ?? phase.startDate ?? null
}

export const isPhaseDone = ({status, completedAt}: WorkspacePhase): boolean =>
  status === 'done' || Boolean(completedAt)

const isOpen = (phase: WorkspacePhase) => !isPhaseDone(phase)

/** Returns the current phase, else the first open one. */
export const findActivePhase = (phases: Phases): WorkspacePhase | undefined =>
  phases.find(phase => phase.status === 'current' && isOpen(phase)) ?? phases.find(isOpen)

export function isPhaseCompletable(phases: Phases, phaseId: string | undefined): boolean {
  const active = findActivePhase(phases)
  return active !== undefined && active.id === phaseId
}

/** Returns whether a phase is overdue, from the day after its end date. */
export function isPhaseOverdue(phase: WorkspacePhase, now = new Date()): boolean {
  const end = isPhaseDone(phase) ? null : fromPhaseDate(getEffectivePhasePlannedEnd(phase))
  return end !== null && end < startOfDay(now)
}

type PhaseScheduleState = 'completed' | 'overdue' | 'scheduled' | 'unscheduled'

export function getPhaseScheduleState(phase: WorkspacePhase, now = new Date()): PhaseScheduleState {
  if (isPhaseDone(phase)) return 'completed'
  if (isPhaseOverdue(phase, now)) return 'overdue'
  const hasDates = getEffectivePhasePlannedEnd(phase) !== null || Boolean(getPlannedStart(phase))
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
  start: PhaseDateValue = getPlannedStart(phase),
): string =>
  [start, getEffectivePhasePlannedEnd(phase)]
    .map(date => formatPhaseDate(date, locale))
    .filter(Boolean)
    .join(' – ')

/** Completes the current phase and starts the next open one. Other phases can't be completed. */
export function completePhaseLifecycle(
  phases: Phases,
  phaseId: string | undefined,
  now: Date | string = new Date(),
): WorkspacePhase[] {
  const at = typeof now === 'string' ? now : now.toISOString()
  if (!isPhaseCompletable(phases, phaseId)) return [...phases]
  // Compares objects instead of IDs: old phases may have no ID, or share one with a completed phase.
  const activeIndex = phases.indexOf(findActivePhase(phases)!)
  const next = phases.findIndex((phase, index) => index > activeIndex && isOpen(phase))
  return phases.map((phase, index) => {
    if (index === activeIndex) return {...phase, status: 'done', completedAt: at, closedAt: at}
    if (index === next) return {...phase, status: 'current', enteredAt: at}
    return phase.status === 'current' ? {...phase, status: 'planned'} : phase
  })
}
