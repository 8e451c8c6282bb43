/** State and actions of the next steps sheet, without React. */
import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {AiConsentRequest} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import type {ApiFetch} from '@/auth/types'
import type {Task, Workspace} from '@/data/types'
import {toLocalDateInput} from '@/i18n/dates'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {toggled} from '@/ui/listTools/listTools'
import {requestFailureText} from '../aiSheet/requestFailureText'
import {todayAiCopy} from '../aiCopy'
import {
  ALL_WORKSPACES,
  type NextStep,
  nextStepsBody,
  normalizeNextStepsResponse,
  getStepProjectId,
  type StepTarget,
  toNewTask,
  appendToUserContextOnce,
} from './steps'

export interface NextStepsFinderState {
  phase: 'input' | 'loading' | 'result' | 'success' | 'error'
  /** Where to search: a project ID or `ALL_WORKSPACES`. */
  context: string
  contextText: string
  steps: readonly NextStep[]
  selectedIds: readonly string[]
  error: string
  /** Set while the selected steps are being added. */
  addingTarget: StepTarget | null
  added: {
    target: StepTarget
    count: number
    /** Undefined if the steps went to several projects. */
    workspace: Workspace | undefined
  } | null
}

/** Dependencies of the finder; the hook updates them on every render. */
export interface NextStepsFinderOptions {
  isAuthenticated: boolean
  apiFetch: ApiFetch
  requestAiConsent: (request: AiConsentRequest) => Promise<boolean>
  askToSignIn: () => void
  workspaces: readonly Workspace[]
  onCreateTask: (task: Partial<Task>) => Promise<unknown>
}

const NO_RESULT = {steps: [], selectedIds: [], error: '', added: null}

const INITIAL_STATE: NextStepsFinderState = {
  ...NO_RESULT,
  phase: 'input',
  context: ALL_WORKSPACES,
  contextText: '',
  addingTarget: null,
}

export const chosenWorkspace = (
  {context}: NextStepsFinderState,
  workspaces: readonly Workspace[],
): Workspace | undefined => workspaces.find(({id}) => id === context)

export const selectedSteps = ({steps, selectedIds}: NextStepsFinderState): NextStep[] =>
  steps.filter(({id}) => selectedIds.includes(id))

export function createNextStepsFinder(
  clock: Pick<Clock, 'now'>,
  firstOptions: NextStepsFinderOptions,
) {
  let options = firstOptions
  const state = createStore(INITIAL_STATE)
  const now = () => new Date(clock.now())

  /** Counts how often the sheet was opened, to ignore responses for an earlier opening. */
  let openCount = 0

  async function fetchSteps(isAnother: boolean) {
    const {context, contextText, steps} = state.get()
    const date = toLocalDateInput(now())
    const previousSteps = isAnother ? steps : []
    const body = nextStepsBody({context, contextText, date, previousSteps})
    const post = (path: string) => options.apiFetch(`/ai/next-step/${path}`, {method: 'POST', body})
    if (!isAnother) return post('generate')
    try {
      return await post('regenerate')
    } catch (error) {
      // Older versions of the service have this endpoint only under the first step's ID.
      const [first] = steps
      if (!first || !(error instanceof ApiError) || error.status !== 404) throw error
      return post(`${encodeURIComponent(first.id)}/regenerate`)
    }
  }

  async function requestNextStep(kind: 'generate' | 'regenerate' = 'generate') {
    if (!options.isAuthenticated) return options.askToSignIn()
    const currentOpen = openCount
    if (!(await options.requestAiConsent(TEXT_CONSENT_REQUEST)) || currentOpen !== openCount) return
    state.change({phase: 'loading', error: '', added: null})
    const {findFailed} = todayAiCopy.nextSteps
    try {
      const steps = normalizeNextStepsResponse(await fetchSteps(kind === 'regenerate'))
      if (currentOpen !== openCount) return
      if (steps.length === 0) throw new UserFacingError(findFailed)
      state.change({phase: 'result', steps, selectedIds: steps.map(({id}) => id)})
    } catch (error) {
      if (currentOpen !== openCount) return
      state.change({phase: 'error', error: requestFailureText(error, findFailed)})
    }
  }

  async function addSelectedSteps(target: StepTarget) {
    const {addingTarget} = state.get()
    const steps = selectedSteps(state.get())
    if (steps.length === 0 || addingTarget !== null) return
    const {workspaces, onCreateTask} = options
    const chosen = chosenWorkspace(state.get(), workspaces)
    const {noWorkspaceChosen, addFailed} = todayAiCopy.nextSteps
    if (steps.some(step => getStepProjectId(step, chosen) === null)) {
      return state.change({phase: 'error', error: noWorkspaceChosen})
    }
    const currentOpen = openCount
    state.change({addingTarget: target})
    try {
      await Promise.all(steps.map(step => onCreateTask(toNewTask(step, chosen, target, now()))))
      if (currentOpen !== openCount) return
      const [projectId, ...others] = new Set(steps.map(step => getStepProjectId(step, chosen)))
      const workspace =
        others.length > 0 ? undefined : (workspaces.find(({id}) => id === projectId) ?? chosen)
      state.change({phase: 'success', added: {target, count: steps.length, workspace}})
    } catch (error) {
      if (currentOpen === openCount)
        state.change({phase: 'error', error: getUserFacingMessage(error, addFailed)})
    } finally {
      if (currentOpen === openCount) state.change({addingTarget: null})
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    setOptions: (next: NextStepsFinderOptions) => void (options = next),
    open() {
      openCount += 1
      state.set(INITIAL_STATE)
    },
    setContext: (context: string) => state.change({context}),
    setContextText: (contextText: string) => state.change({contextText}),
    addToUserContext: (wish: string) =>
      state.change({contextText: appendToUserContextOnce(state.get().contextText, wish)}),
    toggleStep: (stepId: string) =>
      state.change({selectedIds: toggled(state.get().selectedIds, stepId)}),
    requestNextStep,
    addSelectedSteps,
    /** Requests different steps if some were already found. */
    retry: () => requestNextStep(state.get().steps.length > 0 ? 'regenerate' : 'generate'),
    findAnother: () => state.change({...NO_RESULT, phase: 'input'}),
    changeContext: () => state.change({phase: 'input'}),
  }
}

export type NextStepsFinder = ReturnType<typeof createNextStepsFinder>
