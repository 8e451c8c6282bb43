/** The day plan's sheet without its views: what the user has chosen, what the service makes of it. */
import {UserFacingError} from '@/auth/api/errors'
import {startAbortTimeout} from '@/auth/api/timeout'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import type {ApiFetch} from '@/auth/types'
import type {AiConsentRequest} from '@/auth/consent/context'
import type {Task, TodayPlan} from '@/data/types'
import {toLocalDateInput} from '@/i18n/dates'
import {createStore} from '@/platform/createStore'
import type {Clock, KeyValueStore} from '@/platform/types'
import {appendToUserContext} from '../aiSheet/appendToUserContext'
import {todayCopy} from '../copy'
import {
  type DayPlanDraft,
  type DayPlanTaskEntry,
  type DayPlanVariant,
  getAppliedPlan,
  getDayPlanErrorMessage,
  getUserTimezone,
  isPlanDraftOutdated,
  normalizeDayPlansResponse,
} from './dayPlan'
import {
  clearTodayPlanDraft,
  parseTodayPlanDraft,
  readTodayPlanDraft,
  writeTodayPlanDraft,
} from './drafts'
import {findPlanMode, modeOfStrategy, type PlanMode} from './modes'

/** A shorter glimpse of the progress would only startle. */
export const PLAN_MIN_GENERATING_MS = 900
export const PLAN_GENERATE_TIMEOUT_MS = 120_000

export type DayPlanSheetStep = 'configuring' | 'generating' | 'error' | 'preview' | 'outdated'

export interface PlannerState {
  step: DayPlanSheetStep
  draft: DayPlanDraft | null
  mode: PlanMode
  /** The project to focus on; "" for none. */
  workspaceId: string
  /** What the user wants to be considered. */
  context: string
  error: string | null
  isApplying: boolean
  isDeleting: boolean
}

/** What the planner works with; its owner hands in the latest at every redraw. */
export interface PlannerOptions {
  userId: string | undefined
  isAuthenticated: boolean
  apiFetch: ApiFetch
  requestAiConsent: (request: AiConsentRequest) => Promise<boolean>
  askToSignIn: () => void
  todayPlan: TodayPlan | null
  tasks: readonly Task[]
  onApplied: (plan: TodayPlan) => void
  onClose: () => void
  /** Deletes the applied plan, and tells the user itself when that fails. */
  onReset: () => Promise<void>
}

/** Of the plans in the draft the one for the chosen mode. */
export const shownVariant = ({draft, mode}: PlannerState): DayPlanVariant | undefined =>
  draft?.plans.find(({strategy}) => strategy === findPlanMode(mode).strategy) ?? draft?.plans[0]

const appliedEntries = (entries: readonly DayPlanTaskEntry[]) =>
  entries.map(({id, reason}) => ({id, reason}))

export function createPlanner(
  {clock, storage}: {clock: Clock; storage: KeyValueStore},
  firstOptions: PlannerOptions,
) {
  let options = firstOptions
  const appliedMode = () => modeOfStrategy(getAppliedPlan(options.todayPlan, [])?.strategy)
  const state = createStore<PlannerState>({
    step: 'configuring',
    draft: null,
    mode: appliedMode(),
    workspaceId: '',
    context: '',
    error: null,
    isApplying: false,
    isDeleting: false,
  })
  const now = () => new Date(clock.now())
  const pause = (ms: number) => new Promise<void>(resolve => void clock.setTimeout(resolve, ms))

  /** Only the latest generation may show its outcome. */
  let requests = 0
  let openings = 0
  /** The local day that the held draft is for. */
  let draftDay = ''

  /** The device's copy only saves the user a repetition: what the service has done stays done. */
  const clearDraft = () => clearTodayPlanDraft(options.userId, now(), storage).catch(() => {})

  const waitForMinimumGeneratingTime = (startedAt: number) =>
    pause(Math.max(0, PLAN_MIN_GENERATING_MS - (clock.now() - startedAt)))

  async function open() {
    const opening = ++openings
    const request = requests
    state.change({mode: appliedMode(), workspaceId: '', context: '', error: null})
    let text: string | null
    try {
      text = await readTodayPlanDraft(options.userId, now(), storage)
    } catch {
      return
    }
    if (opening !== openings || request !== requests) return
    const draft = parseTodayPlanDraft(text, options.tasks)
    if (draft && draft.plans.length > 0) {
      draftDay = toLocalDateInput(now())
      const step = isPlanDraftOutdated(draft, now()) ? 'outdated' : 'preview'
      // Of several plans the mode chooses one; a single one was made in its own.
      const [variant, ...others] = draft.plans
      const mode = others.length > 0 ? state.get().mode : modeOfStrategy(variant!.strategy)
      return state.change({draft, step, mode})
    }
    const hasPlan = getAppliedPlan(options.todayPlan, []) !== null
    state.change({draft: null, step: hasPlan ? 'preview' : 'configuring'})
  }

  async function requestPlan(date: string, signal: AbortSignal) {
    const {mode, workspaceId, context} = state.get()
    const reply = await options.apiFetch('/ai-plan/generate', {
      method: 'POST',
      signal,
      body: JSON.stringify({
        date,
        timezone: getUserTimezone(),
        mode,
        strategy: findPlanMode(mode).strategy,
        workspaceId: workspaceId || null,
        context: context.trim() || undefined,
      }),
    })
    const draft = normalizeDayPlansResponse(reply, options.tasks, now())
    if (draft.plans.length === 0) throw new UserFacingError(todayCopy.errors.noPlanReturned)
    return draft
  }

  async function generatePlan() {
    if (!options.isAuthenticated) return options.askToSignIn()
    if (!(await options.requestAiConsent(TEXT_CONSENT_REQUEST))) return
    const request = ++requests
    const {userId} = options
    const startedAt = clock.now()
    const date = toLocalDateInput(now())
    const limit = startAbortTimeout(PLAN_GENERATE_TIMEOUT_MS, clock)
    state.change({step: 'generating', error: null})
    try {
      const draft = await requestPlan(date, limit.signal)
      await waitForMinimumGeneratingTime(startedAt)
      if (request !== requests) return
      draftDay = date
      state.change({draft, step: 'preview'})
      markPastDraftOutdated()
      writeTodayPlanDraft(userId, draft, now(), storage).catch(() => {})
    } catch (error) {
      await waitForMinimumGeneratingTime(startedAt)
      if (request === requests) state.change({step: 'error', error: getDayPlanErrorMessage(error)})
    } finally {
      limit.stop()
    }
  }

  /** A draft for a day that is over can't be applied any more. */
  function markPastDraftOutdated() {
    const {step, draft} = state.get()
    if (step !== 'preview' || !draft || draftDay === toLocalDateInput(now())) return
    state.change({step: 'outdated', error: null})
  }

  async function applyPlan() {
    markPastDraftOutdated()
    const {draft, step, isApplying} = state.get()
    const variant = shownVariant(state.get())
    if (step !== 'preview' || !draft || !variant || isApplying) return
    const {strategy, headline, metrics, reasons} = variant
    state.change({isApplying: true})
    try {
      const reply = await options.apiFetch('/ai-plan', {
        method: 'POST',
        body: JSON.stringify({
          date: draftDay,
          timezone: getUserTimezone(),
          sourceHash: draft.sourceHash,
          strategy,
          headline,
          estimatedMinutes: metrics.estimatedMinutes,
          reasons: [...reasons.visible, ...reasons.extra].map(({text}) => text),
          tasks: {
            primaryTasks: appliedEntries(variant.primaryTasks),
            secondaryTasks: appliedEntries(variant.secondaryTasks),
            unclearTasks: appliedEntries(variant.unclearTasks),
          },
        }),
      })
      await clearDraft()
      options.onApplied(reply as TodayPlan)
      options.onClose()
    } catch (error) {
      state.change({
        step: 'error',
        error: getDayPlanErrorMessage(error, todayCopy.errors.applyFailed),
      })
    } finally {
      state.change({isApplying: false})
    }
  }

  async function resetPlan() {
    state.change({isDeleting: true})
    try {
      await options.onReset()
      state.change({draft: null, step: 'configuring'})
    } finally {
      state.change({isDeleting: false})
    }
  }

  async function discardOutdatedDraft() {
    await clearDraft()
    state.change({draft: null, step: 'configuring'})
  }

  /** The service goes on; its answer counts no more. */
  function cancelGeneration() {
    requests += 1
    state.change({step: 'configuring'})
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    setOptions(next: PlannerOptions) {
      // What was asked for one user is not for the next.
      if (next.userId !== options.userId) requests += 1
      options = next
    },
    open,
    markPastDraftOutdated,
    setMode: (mode: PlanMode) => state.change({mode}),
    setWorkspace: (workspaceId: string) => state.change({workspaceId}),
    setContext: (context: string) => state.change({context}),
    addToUserContext: (wish: string) =>
      state.change({context: appendToUserContext(state.get().context, wish)}),
    generatePlan,
    cancelGeneration,
    configure: () => state.change({step: 'configuring'}),
    applyPlan,
    resetPlan,
    discardOutdatedDraft,
  }
}

export type Planner = ReturnType<typeof createPlanner>
