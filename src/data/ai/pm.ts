import {getUserFacingMessage} from '@/auth/api/errors'
import {AI_TIMEOUT_MS} from '@/auth/api/timeout'
import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'
import {changeAiState} from './aiEvents'
import {
  normalizePmPortfolioResult,
  normalizePmProjectResult,
  type PmPortfolioResult,
  unwrapPmResponse,
} from './pmReplies'
import {createPmProjectState} from '../store/pmState'
import type {PmPortfolioState, PmProjectState} from '../model/aiTypes'

/** Loads the AI project manager's assessments of single projects and of the whole portfolio. */
type ProjectManager = Pick<
  DataOperations,
  | 'loadPmProjectState'
  | 'loadPmPortfolioState'
  | 'startPmProjectAssessment'
  | 'startPmPortfolioSummary'
>

interface StateEntry<State> {
  get: () => State
  change: (values: Partial<State>) => void
  /** Returns the ID of the latest request. Responses to earlier ones are stale. */
  getLatestRequestId: (state: State) => string | null
  /** Reloads the state without changing a displayed error. */
  reload: () => Promise<void>
}

interface Job<State> {
  kind: 'load' | 'generate'
  start: (requestId: string) => Partial<State>
  send: () => Promise<unknown>
  succeed: (result: unknown) => Partial<State>
  fail: (error: unknown) => Partial<State>
}

export function createProjectManager(core: StoreCore): ProjectManager {
  /**
   * By entry: the number of requests in flight, and whether a reload is needed because a stale response was
   * ignored.
   */
  const requestsByEntry = new Map<string, {running: number; last: string; needsReload: boolean}>()
  core.onReset(() => requestsByEntry.clear())

  async function run<State>(name: string, entry: StateEntry<State>, job: Job<State>) {
    const requestId = `pm:${core.createUuid()}`
    const isCurrent = core.createFreshnessCheck()
    const requests = requestsByEntry.get(name) ?? {running: 0, last: job.kind, needsReload: false}
    requestsByEntry.set(name, requests)
    requests.running += 1
    requests.last = job.kind
    entry.change(job.start(requestId))
    const finish = (outcome: () => Partial<State>) => {
      if (isCurrent() && entry.getLatestRequestId(entry.get()) === requestId)
        entry.change(outcome())
      else requests.needsReload ||= job.kind === 'generate' || requests.last === 'generate'
    }
    try {
      const result = unwrapPmResponse(await job.send())
      finish(() => job.succeed(result))
    } catch (error) {
      finish(() => job.fail(error))
      throw error
    } finally {
      requests.running -= 1
      const isDue = requests.running === 0 && requests.needsReload
      if (isDue) requests.needsReload = false
      if (isDue && isCurrent() && core.session().hasAiConsent) entry.reload().catch(() => {})
    }
  }

  const projectEntry = (workspaceId: string): StateEntry<PmProjectState> => {
    const get = () =>
      core.get().aiState.pm.projectsByWorkspaceId[workspaceId] ?? createPmProjectState()
    return {
      get,
      change: values =>
        changeAiState(core, ({pm}) => ({
          pm: {
            ...pm,
            projectsByWorkspaceId: {
              ...pm.projectsByWorkspaceId,
              [workspaceId]: {...get(), ...values},
            },
          },
        })),
      getLatestRequestId: ({activeJobId}) => activeJobId,
      reload: () => reloadProject(workspaceId),
    }
  }

  const runProject = (
    workspaceId: string,
    job: Pick<Job<PmProjectState>, 'kind' | 'start' | 'send'> & {
      failure: string
      retryAction: 'reload' | 'refresh'
    },
  ) => {
    const entry = projectEntry(workspaceId)
    return run<PmProjectState>(workspaceId, entry, {
      ...job,
      succeed: result => ({
        ...createPmProjectState(),
        ...normalizePmProjectResult(result),
        status: 'ready',
      }),
      fail: error => ({
        status: entry.get().assessment ? 'ready' : 'failed',
        error: getUserFacingMessage(error, job.failure),
        activeJobId: null,
        retryAction: job.retryAction,
      }),
    })
  }

  const fetchProject = async (workspaceId: string) =>
    core.request(`/workspaces/${encodeURIComponent(workspaceId)}/pm/state`)

  async function loadPmProjectState(workspaceId: string) {
    await core.requireAiConsent()
    const {assessment} = projectEntry(workspaceId).get()
    await runProject(workspaceId, {
      kind: 'load',
      start: activeJobId => ({
        status: assessment ? 'ready' : 'loading',
        error: null,
        activeJobId,
        retryAction: null,
      }),
      send: () => fetchProject(workspaceId),
      failure: dataCopy.aiPm.assessmentLoadFailed,
      retryAction: 'reload',
    })
  }

  function reloadProject(workspaceId: string) {
    const entry = projectEntry(workspaceId)
    return run<PmProjectState>(workspaceId, entry, {
      kind: 'load',
      start: activeJobId => ({activeJobId}),
      send: () => fetchProject(workspaceId),
      succeed(value) {
        const result = normalizePmProjectResult(value)
        const status = result.assessment ? 'ready' : entry.get().status
        return {...result, status, activeJobId: null}
      },
      fail: () => ({activeJobId: null}),
    })
  }

  async function startPmProjectAssessment(workspaceId: string) {
    await core.requireAiConsent()
    core.deps.capture('ai pm project assessment requested')
    const {assessment} = projectEntry(workspaceId).get()
    await runProject(workspaceId, {
      kind: 'generate',
      start: activeJobId => ({
        status: assessment ? 'refreshing' : 'loading',
        error: null,
        emptyState: null,
        retryAction: null,
        activeJobId,
      }),
      send: async () =>
        core.request(`/workspaces/${encodeURIComponent(workspaceId)}/pm/assessment`, {
          method: 'POST',
          timeoutMs: AI_TIMEOUT_MS,
        }),
      failure: dataCopy.aiPm.assessmentPrepareFailed,
      retryAction: 'refresh',
    })
  }

  const portfolio: StateEntry<PmPortfolioState> = {
    get: () => core.get().aiState.pm.portfolio,
    change: values =>
      changeAiState(core, ({pm}) => ({pm: {...pm, portfolio: {...pm.portfolio, ...values}}})),
    getLatestRequestId: ({activeSummaryJobId}) => activeSummaryJobId,
    reload: reloadPortfolio,
  }

  const withSummary = ({summary, emptyState}: PmPortfolioResult): Partial<PmPortfolioState> => ({
    status: 'ready',
    summary,
    summaryStatus: 'idle',
    summaryError: null,
    activeSummaryJobId: null,
    summaryEmptyState: emptyState,
  })

  async function loadPmPortfolioState() {
    await core.requireAiConsent()
    const hasProjects = () => portfolio.get().projects.length > 0
    await run<PmPortfolioState>('', portfolio, {
      kind: 'load',
      start: activeSummaryJobId => ({
        status: hasProjects() ? 'ready' : 'loading',
        error: null,
        activeSummaryJobId,
      }),
      send: () => core.request('/pm/portfolio/state'),
      succeed(value) {
        const result = normalizePmPortfolioResult(value)
        return {...withSummary(result), projects: result.projects, error: null}
      },
      fail: error => ({
        status: hasProjects() ? 'ready' : 'failed',
        error: getUserFacingMessage(error, dataCopy.aiPm.projectsLoadFailed),
        activeSummaryJobId: null,
        // This load made the response of a running summary request stale.
        ...(portfolio.get().summaryStatus === 'refreshing' && {summaryStatus: 'idle'}),
      }),
    })
  }

  function reloadPortfolio() {
    return run<PmPortfolioState>('', portfolio, {
      kind: 'load',
      start: activeSummaryJobId => ({activeSummaryJobId}),
      send: () => core.request('/pm/portfolio/state'),
      succeed(value) {
        const {projects, summary, emptyState} = normalizePmPortfolioResult(value)
        return {projects, summary, summaryEmptyState: emptyState, activeSummaryJobId: null}
      },
      fail: () => ({activeSummaryJobId: null}),
    })
  }

  async function startPmPortfolioSummary() {
    await core.requireAiConsent()
    core.deps.capture('ai pm portfolio summary requested')
    await run<PmPortfolioState>('', portfolio, {
      kind: 'generate',
      start: activeSummaryJobId => ({
        status: 'ready',
        summaryStatus: 'refreshing',
        summaryError: null,
        summaryEmptyState: null,
        activeSummaryJobId,
      }),
      send: () => core.request('/pm/portfolio/summary', {method: 'POST', timeoutMs: AI_TIMEOUT_MS}),
      succeed: value => withSummary(normalizePmPortfolioResult(value)),
      fail: error => ({
        summaryStatus: 'failed',
        summaryError: getUserFacingMessage(error, dataCopy.aiPm.summaryFailed),
        activeSummaryJobId: null,
      }),
    })
    // Creating the summary may also have assessed further projects.
    if (portfolio.get().summary) await reloadPortfolio().catch(() => {})
  }

  return {
    loadPmProjectState,
    loadPmPortfolioState,
    startPmProjectAssessment,
    startPmPortfolioSummary,
  }
}
