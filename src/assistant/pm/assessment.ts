/** Helpers for showing the AI project manager's assessment of a project. */
import {getPmProjectStatusRank} from '@/data/store/pmState'
import type {PmAssessment, PmPortfolioProject} from '@/data/model/aiTypes'
import type {Workspace} from '@/data/types'
import {pmCopy} from './copy'

/**
 * The numbers are unknown because they come from the service unchecked. Validate them before
 * calculating, as getPhasePosition does.
 */
interface PmPhase {
  id?: string
  title?: string
  position?: unknown
  total?: unknown
  progress?: unknown
  note?: string | null
}

/** An entry in one of the assessment's lists. The service has two names for some fields. */
interface PmListEntry {
  risk?: string
  action?: string
  text?: string
  reason?: string
  why?: string
  completed?: boolean
}

/**
 * The assessment as the views read it. Casting to this type checks nothing at runtime, so the
 * helpers below still guard against wrong values.
 */
export interface ShownAssessment {
  status?: string
  headline?: string
  explanation?: string
  currentPhase?: PmPhase | null
  risks?: PmListEntry[]
  recommendations?: PmListEntry[]
  outcomeChecks?: PmListEntry[]
  periodFacts?: PmListEntry[]
}

/**
 * The keys double as the list of known statuses: a status added here is also accepted by
 * knownStatus.
 */
export const STATUS_TONES = {
  blocked: 'rose',
  stuck: 'amber',
  slow: 'amber',
  on_track: 'green',
  no_data: 'blue',
} as const

type KnownStatus = keyof typeof STATUS_TONES

/**
 * Object.hasOwn ignores inherited names, so a status such as toString gives null instead of
 * passing as known.
 */
export const knownStatus = (status: string | undefined): KnownStatus | null =>
  status !== undefined && Object.hasOwn(STATUS_TONES, status) ? (status as KnownStatus) : null

/**
 * The entry is undefined for a workspace that the portfolio doesn't mention.
 */
interface ProjectCard {
  workspace: Workspace
  entry: PmPortfolioProject | undefined
}

/** Sorts projects by urgency; equal ones keep their order. */
export function sortProjectsByUrgency(
  workspaces: readonly Workspace[],
  projects: readonly PmPortfolioProject[],
): ProjectCard[] {
  // If a workspace has several entries, the last one wins. Entries without a matching workspace
  // are dropped, because the cards are built from the workspaces.
  const entries = new Map(projects.map(entry => [entry.workspaceId, entry]))
  const rankOf = ({entry}: ProjectCard) => getPmProjectStatusRank(entry?.assessment?.status)
  return workspaces
    .map(workspace => ({workspace, entry: entries.get(workspace.id)}))
    .toSorted((left, right) => rankOf(left) - rankOf(right))
}

/** Returns the phase's position, such as 2 of 5, or null if the numbers are invalid. */
function getPhasePosition({position, total}: PmPhase): {position: number; total: number} | null {
  // Number.isInteger rejects numeric strings, so a total of '5' is invalid. It doesn't narrow the
  // type, hence the Number calls.
  const isPlace =
    Number.isInteger(position) &&
    Number.isInteger(total) &&
    Number(position) > 0 &&
    Number(position) <= Number(total)
  return isPlace ? {position: Number(position), total: Number(total)} : null
}

export function getPhaseLine(assessment: PmAssessment | null | undefined): string {
  // No assessment and an assessment without a phase are different cases with different texts.
  if (!assessment) return pmCopy.notReviewed
  const phase = (assessment as ShownAssessment).currentPhase
  if (!phase) return pmCopy.phaseUndefined
  // An empty title also gets the default.
  const title = phase.title || pmCopy.noPhase
  const phasePosition = getPhasePosition(phase)
  return phasePosition
    ? pmCopy.phaseOfWithTitle(phasePosition.position, phasePosition.total, title)
    : pmCopy.currentPhaseWithTitle(title)
}

/**
 * The position can be null even if there is a percentage, namely when the phase has its own
 * progress but invalid numbers.
 */
export interface PhaseProgress {
  percent: number
  label: string
  phasePosition: {position: number; total: number} | null
}

/**
 * Rounds and then limits to 0–100: 66.6 gives 67, 140 gives 100 and -3 gives 0. NaN would pass
 * through, so callers must rule it out.
 */
const toPercent = (value: number) => Math.min(100, Math.max(0, Math.round(value)))

/** Returns the progress of the phase, or else that of the project through its phases. */
export function getPhaseProgress(phase: PmPhase | null | undefined): PhaseProgress | null {
  if (!phase) return null
  const phasePosition = getPhasePosition(phase)
  // A progress of 0 counts as a real value and doesn't fall through to the position.
  if (typeof phase.progress === 'number' && Number.isFinite(phase.progress)) {
    return {percent: toPercent(phase.progress), label: pmCopy.phaseProgress, phasePosition}
  }
  if (!phasePosition) return null
  // The current phase counts in full: 2 of 5 gives 40, and the last phase gives 100.
  const percent = toPercent((phasePosition.position / phasePosition.total) * 100)
  return {percent, label: pmCopy.routeProgress, phasePosition}
}

/** Returns the index of the current phase, or -1 if there is none. */
export function currentPhaseIndex(
  phases: readonly {id?: string}[],
  phase: PmPhase | null | undefined,
): number {
  // The id is tried first because it still finds the phase after the list was reordered. An id
  // that isn't in the list falls through to the position.
  const byId = phase?.id ? phases.findIndex(({id}) => id === phase.id) : -1
  if (byId >= 0) return byId
  // Positions start at 1 and indexes at 0. A missing phase or position becomes NaN here, fails the
  // integer check and gives -1.
  const position = Number(phase?.position)
  return Number.isInteger(position) && position > 0 && position <= phases.length ? position - 1 : -1
}

export interface ReportRow {
  title: string
  description?: string
  completed?: boolean
}

/**
 * Skips empty strings as well as undefined, and returns undefined if nothing is left.
 */
const firstNonEmpty = (...texts: (string | undefined)[]) => texts.find(Boolean)

/**
 * Anything but an array gives no rows. A row without a text gets the default title, which is empty
 * unless the caller passes one.
 */
const toReportRows = (
  entries: readonly PmListEntry[] | undefined,
  getTitle: (entry: PmListEntry) => string | undefined,
  defaultTitle = '',
): ReportRow[] =>
  (Array.isArray(entries) ? entries : []).map(entry => ({
    title: getTitle(entry) || defaultTitle,
    description: firstNonEmpty(entry.reason, entry.why),
    completed: entry.completed === true,
  }))

export const buildRiskRows = ({risks}: ShownAssessment) =>
  toReportRows(risks, ({risk, text}) => firstNonEmpty(risk, text), pmCopy.noRisk)

export const buildRecommendationRows = ({recommendations}: ShownAssessment) =>
  toReportRows(recommendations, ({action, text}) => firstNonEmpty(action, text), pmCopy.noAction)

export const getOutcomeCheckRows = ({outcomeChecks}: ShownAssessment) =>
  toReportRows(outcomeChecks, ({text}) => text)

/**
 * Facts keep their title alone, so description and completed are absent from these rows.
 */
export const buildFactRows = ({periodFacts}: ShownAssessment): ReportRow[] =>
  toReportRows(periodFacts, ({text}) => text).map(({title}) => ({title}))
