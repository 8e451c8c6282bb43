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

/** Returns the sort order of a status: the most urgent first, unknown ones last. */
export function getPmProjectStatusRank(status: string | null | undefined): number {
  const rank = STATUSES.indexOf(status ?? '')
  return rank < 0 ? STATUSES.length : rank
}
