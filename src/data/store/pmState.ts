import type {PmDataState, PmProjectState} from '../model/aiTypes'

export const createPmProjectState = (): PmProjectState => ({
  status: 'idle',
  assessment: null,
  error: null,
  activeJobId: null,
  emptyState: null,
  retryAction: null,
})

export const createPmDataState = (): PmDataState => ({
  portfolio: {
    status: 'idle',
    projects: [],
    summary: null,
    error: null,
    summaryStatus: 'idle',
    summaryError: null,
    activeSummaryJobId: null,
    summaryEmptyState: null,
  },
  projectsByWorkspaceId: {},
})

const STATUSES = ['blocked', 'stuck', 'slow', 'on_track', 'no_data']

/** What needs the user most comes first; a status that nobody knows comes last. */
export function getPmProjectStatusRank(status: string | null | undefined): number {
  const rank = STATUSES.indexOf(status ?? '')
  return rank < 0 ? STATUSES.length : rank
}
