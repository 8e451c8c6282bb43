import type {Workspace, WorkspaceMember} from '@/data/types'
import {formatDate, safeDate} from '@/i18n/dates'
import {workspacesCopy} from '../copy'

/** Texts on a workspace card, and the list's filters. */

export type WorkspaceFilter = 'All' | 'Personal' | 'Work' | 'Shared'

/** Returns whether a filter includes a workspace. Shared ones only match "Shared" and "All". */
export function matchesWorkspaceFilter(
  {type, visibility}: Workspace,
  filter: WorkspaceFilter,
): boolean {
  if (filter === 'All') return true
  if (filter === 'Shared') return visibility === 'Shared'
  return type === filter && visibility !== 'Shared'
}

const PROGRESS_FIELDS = ['completionPercent', 'progressPercent', 'progress'] as const
type Progress = Partial<Record<(typeof PROGRESS_FIELDS)[number], unknown>>

/**
 * Returns the progress in percent, or null. The service sends it under one of several names; the first one
 * present is used.
 */
export function getWorkspaceProgress(workspace: Workspace & Progress): number | null {
  const value = PROGRESS_FIELDS.map(name => workspace[name]).find(one => one != null)
  return typeof value === 'number' && Number.isFinite(value)
    ? Math.min(100, Math.max(0, Math.round(value)))
    : null
}

export function getUpdatedLabel({updatedAt}: Workspace, now = new Date()): string | null {
  const date = safeDate(updatedAt)
  if (!date) return null
  const isThisYear = date.getFullYear() === now.getFullYear()
  const year = isThisYear ? undefined : 'numeric'
  return workspacesCopy.card.updatedAt(formatDate(date, {day: 'numeric', month: 'short', year}))
}

/** Returns at most two letters. */
export const getMemberInitials = ({userId, user}: WorkspaceMember): string =>
  (user?.name || user?.email || userId || '?')
    .split(' ')
    // `Array.from` keeps emoji and other surrogate pairs whole.
    .flatMap(word => Array.from(word).slice(0, 1))
    .slice(0, 2)
    .join('')
    .toUpperCase()
