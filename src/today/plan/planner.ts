/** State and actions of the day plan sheet, without React. */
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
import {findPlanMode, getModeOfStrategy, type PlanMode} from './modes'

/** Minimum time for the progress view, so that it doesn't flash on a fast response. */
export const PLAN_MIN_GENERATING_MS = 900
export const PLAN_GENERATE_TIMEOUT_MS = 120_000

export type DayPlanSheetStep = 'configuring' | 'generating' | 'error' | 'preview' | 'outdated'

export interface PlannerState {
  step: DayPlanSheetStep
  draft: DayPlanDraft | null
  mode: PlanMode
  /** The project to focus on, or "". */
  workspaceId: string
  /** The user's wishes for the plan. */
  context: string
  error: string | null
  isApplying: boolean
  isDeleting: boolean
}

/** Dependencies of the planner; the hook updates them on every render. */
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
  /** Deletes the applied plan; shows an alert on failure. */
  onReset: () => Promise<void>
}

/** Returns the draft's plan for the selected mode, or else its first plan. */
export const shownVariant = ({draft, mode}: PlannerState): DayPlanVariant | undefined =>
  draft?.plans.find(({strategy}) => strategy === findPlanMode(mode).strategy) ?? draft?.plans[0]

const appliedEntries = (entries: readonly DayPlanTaskEntry[]) =>
  entries.map(({id, reason}) => ({id, reason}))

export function createPlanner(
  {clock, storage}: {clock: Clock; storage: KeyValueStore},
  firstOptions: PlannerOptions,
) {
  let options = firstOptions
  const appliedMode = () => getModeOfStrategy(getAppliedPlan(options.todayPlan, [])?.strategy)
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

  /** Number of the latest request; responses to earlier ones are ignored. */
  let latestRequest = 0
  let openCount = 0
  /** The local date that the current draft is for. */
  let draftDay = ''

  /** Ignores storage errors: the stored draft is only a copy, so they must not fail the action. */
  const clearDraft = () => clearTodayPlanDraft(options.userId, now(), storage).catch(() => {})

  const waitForMinimumGeneratingTime = (startedAt: number) =>
    pause(Math.max(0, PLAN_MIN_GENERATING_MS - (clock.now() - startedAt)))

  async function open() {
    const currentOpen = ++openCount
    const request = latestRequest
    state.change({mode: appliedMode(), workspaceId: '', context: '', error: null})
    let text: string | null
    try {
      text = await readTodayPlanDraft(options.userId, now(), storage)
    } catch {
      return
    }
    if (currentOpen !== openCount || request !== latestRequest) return
    const draft = parseTodayPlanDraft(text, options.tasks)
    if (draft && draft.plans.length > 0) {
      draftDay = toLocalDateInput(now())
      const step = isPlanDraftOutdated(draft, now()) ? 'outdated' : 'preview'
      // With several plans the selected mode picks one. A single plan determines the mode.
      const [variant, ...others] = draft.plans
      const mode = others.length > 0 ? state.get().mode : getModeOfStrategy(variant!.strategy)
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
    const request = ++latestRequest
    const {userId} = options
    const startedAt = clock.now()
    const date = toLocalDateInput(now())
    const limit = startAbortTimeout(PLAN_GENERATE_TIMEOUT_MS, clock)
    state.change({step: 'generating', error: null})
    try {
      const draft = await requestPlan(date, limit.signal)
      await waitForMinimumGeneratingTime(startedAt)
      if (request !== latestRequest) return
      draftDay = date
      state.change({draft, step: 'preview'})
      markPastDraftOutdated()
      writeTodayPlanDraft(userId, draft, now(), storage).catch(() => {})
    } catch (error) {
      await waitForMinimumGeneratingTime(startedAt)
      if (request === latestRequest)
        state.change({step: 'error', error: getDayPlanErrorMessage(error)})
    } finally {
      limit.stop()
    }
  }

  /** A draft for a past day can't be applied. */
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

  /** Ignores the pending response; the request itself isn't aborted. */
  function cancelGeneration() {
    latestRequest += 1
    state.change({step: 'configuring'})
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    setOptions(next: PlannerOptions) {
      // A response requested by the previous user must not be shown.
      if (next.userId !== options.userId) latestRequest += 1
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
