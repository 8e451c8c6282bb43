import {getUserFacingMessage} from '@/auth/api/errors'
import {AI_TIMEOUT_MS} from '@/auth/api/timeout'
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

/** The assistant's view of one project and of all of them. */
interface ProjectManager {
  loadPmProjectState: (workspaceId: string) => Promise<void>
  loadPmPortfolioState: () => Promise<void>
  startPmProjectAssessment: (workspaceId: string) => Promise<void>
  startPmPortfolioSummary: () => Promise<void>
}

interface Entry<State> {
  get: () => State
  change: (values: Partial<State>) => void
  /** The request whose answer counts; a later one takes its place. */
  guard: (state: State) => string | null
  /** Without a word of its own, so that a failure that was told stays. */
  readAgain: () => Promise<void>
}

interface Job<State> {
  kind: 'load' | 'work'
  start: (guard: string) => Partial<State>
  ask: () => Promise<unknown>
  succeed: (result: unknown) => Partial<State>
  fail: (error: unknown) => Partial<State>
}

export function createProjectManager(core: StoreCore): ProjectManager {
  /** By entry: requests under way, and whether an answer was dropped that no later one tells. */
  const requestsByEntry = new Map<string, {running: number; last: string; hasMissed: boolean}>()
  core.onReset(() => requestsByEntry.clear())

  async function run<State>(name: string, entry: Entry<State>, job: Job<State>) {
    const guard = `pm:${core.createUuid()}`
    const isCurrent = core.createFreshnessCheck()
    const lane = requestsByEntry.get(name) ?? {running: 0, last: job.kind, hasMissed: false}
    requestsByEntry.set(name, lane)
    lane.running += 1
    lane.last = job.kind
    entry.change(job.start(guard))
    const finish = (outcome: () => Partial<State>) => {
      if (isCurrent() && entry.guard(entry.get()) === guard) entry.change(outcome())
      else lane.hasMissed ||= job.kind === 'work' || lane.last === 'work'
    }
    try {
      const result = unwrapPmResponse(await job.ask())
      finish(() => job.succeed(result))
    } catch (error) {
      finish(() => job.fail(error))
      throw error
    } finally {
      lane.running -= 1
      const isDue = lane.running === 0 && lane.hasMissed
      if (isDue) lane.hasMissed = false
      if (isDue && isCurrent() && core.session().hasAiConsent) entry.readAgain().catch(() => {})
    }
  }

  const projectEntry = (workspaceId: string): Entry<PmProjectState> => {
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
      guard: ({activeJobId}) => activeJobId,
      readAgain: () => readProjectAgain(workspaceId),
    }
  }

  const runProject = (
    workspaceId: string,
    job: Pick<Job<PmProjectState>, 'kind' | 'start' | 'ask'> & {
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

  const readProject = async (workspaceId: string) =>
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
      ask: () => readProject(workspaceId),
      failure: dataCopy.aiPm.assessmentLoadFailed,
      retryAction: 'reload',
    })
  }

  function readProjectAgain(workspaceId: string) {
    const entry = projectEntry(workspaceId)
    return run<PmProjectState>(workspaceId, entry, {
      kind: 'load',
      start: activeJobId => ({activeJobId}),
      ask: () => readProject(workspaceId),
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
      kind: 'work',
      start: activeJobId => ({
        status: assessment ? 'refreshing' : 'loading',
        error: null,
        emptyState: null,
        retryAction: null,
        activeJobId,
      }),
      ask: async () =>
        core.request(`/workspaces/${encodeURIComponent(workspaceId)}/pm/assessment`, {
          method: 'POST',
          timeoutMs: AI_TIMEOUT_MS,
        }),
      failure: dataCopy.aiPm.assessmentPrepareFailed,
      retryAction: 'refresh',
    })
  }

  const portfolio: Entry<PmPortfolioState> = {
    get: () => core.get().aiState.pm.portfolio,
    change: values =>
      changeAiState(core, ({pm}) => ({pm: {...pm, portfolio: {...pm.portfolio, ...values}}})),
    guard: ({activeSummaryJobId}) => activeSummaryJobId,
    readAgain: readPortfolioAgain,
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
      ask: () => core.request('/pm/portfolio/state'),
      succeed(value) {
        const result = normalizePmPortfolioResult(value)
        return {...withSummary(result), projects: result.projects, error: null}
      },
      fail: error => ({
        status: hasProjects() ? 'ready' : 'failed',
        error: getUserFacingMessage(error, dataCopy.aiPm.projectsLoadFailed),
        activeSummaryJobId: null,
        // The summary that this read overtook shows no result of its own any more.
        ...(portfolio.get().summaryStatus === 'refreshing' && {summaryStatus: 'idle'}),
      }),
    })
  }

  function readPortfolioAgain() {
    return run<PmPortfolioState>('', portfolio, {
      kind: 'load',
      start: activeSummaryJobId => ({activeSummaryJobId}),
      ask: () => core.request('/pm/portfolio/state'),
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
      kind: 'work',
      start: activeSummaryJobId => ({
        status: 'ready',
        summaryStatus: 'refreshing',
        summaryError: null,
        summaryEmptyState: null,
        activeSummaryJobId,
      }),
      ask: () => core.request('/pm/portfolio/summary', {method: 'POST', timeoutMs: AI_TIMEOUT_MS}),
      succeed: value => withSummary(normalizePmPortfolioResult(value)),
      fail: error => ({
        summaryStatus: 'failed',
        summaryError: getUserFacingMessage(error, dataCopy.aiPm.summaryFailed),
        activeSummaryJobId: null,
      }),
    })
    // Projects that nobody had looked at may have been judged for it.
    if (portfolio.get().summary) await readPortfolioAgain().catch(() => {})
  }

  return {
    loadPmProjectState,
    loadPmPortfolioState,
    startPmProjectAssessment,
    startPmPortfolioSummary,
  }
}
