/** The next steps' sheet without its views: where to look, what was found, what becomes a task. */
import {ApiError, getUserFacingMessage, UserFacingError} from '@/auth/api/errors'
import type {AiConsentRequest} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import type {ApiFetch} from '@/auth/types'
import type {Task, Workspace} from '@/data/types'
import {toLocalDateInput} from '@/i18n/dates'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'
import {requestFailureText} from '../aiSheet/requestFailureText'
import {todayAiCopy} from '../aiCopy'
import {
  ALL_WORKSPACES,
  type NextStep,
  nextStepsBody,
  normalizeNextStepsResponse,
  projectIdOf,
  type StepTarget,
  toNewTask,
  appendToUserContextOnce,
} from './steps'

export interface NextStepsFinderState {
  phase: 'input' | 'loading' | 'result' | 'success' | 'error'
  /** Where to look: a project's id, or `ALL_WORKSPACES`. */
  context: string
  contextText: string
  steps: readonly NextStep[]
  selectedIds: readonly string[]
  error: string
  /** Where the chosen steps are being added. */
  addingTarget: StepTarget | null
  added: {
    target: StepTarget
    count: number
    /** None when they went to several. */
    workspace: Workspace | undefined
  } | null
}

/** What the finder works with; its owner hands in the latest at every redraw. */
export interface NextStepsFinderOptions {
  isAuthenticated: boolean
  apiFetch: ApiFetch
  requestAiConsent: (request: AiConsentRequest) => Promise<boolean>
  askToSignIn: () => void
  workspaces: readonly Workspace[]
  onCreateTask: (task: Partial<Task>) => Promise<unknown>
}

const NOTHING_FOUND = {steps: [], selectedIds: [], error: '', added: null}

const OPENED: NextStepsFinderState = {
  ...NOTHING_FOUND,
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
  const state = createStore(OPENED)
  const now = () => new Date(clock.now())

  /** What ends after the sheet was opened anew shows nothing any more. */
  let openings = 0

  async function ask(isAnother: boolean) {
    const {context, contextText, steps} = state.get()
    const date = toLocalDateInput(now())
    const previousSteps = isAnother ? steps : []
    const body = nextStepsBody({context, contextText, date, previousSteps})
    const post = (path: string) => options.apiFetch(`/ai/next-step/${path}`, {method: 'POST', body})
    if (!isAnother) return post('generate')
    try {
      return await post('regenerate')
    } catch (error) {
      // Some versions of the service know this request only under the step that was shown first.
      const [first] = steps
      if (!first || !(error instanceof ApiError) || error.status !== 404) throw error
      return post(`${encodeURIComponent(first.id)}/regenerate`)
    }
  }

  async function requestNextStep(kind: 'generate' | 'regenerate' = 'generate') {
    if (!options.isAuthenticated) return options.askToSignIn()
    const opening = openings
    if (!(await options.requestAiConsent(TEXT_CONSENT_REQUEST)) || opening !== openings) return
    state.change({phase: 'loading', error: '', added: null})
    const {findFailed} = todayAiCopy.nextSteps
    try {
      const steps = normalizeNextStepsResponse(await ask(kind === 'regenerate'))
      if (opening !== openings) return
      if (steps.length === 0) throw new UserFacingError(findFailed)
      state.change({phase: 'result', steps, selectedIds: steps.map(({id}) => id)})
    } catch (error) {
      if (opening !== openings) return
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
    if (steps.some(step => projectIdOf(step, chosen) === null)) {
      return state.change({phase: 'error', error: noWorkspaceChosen})
    }
    const opening = openings
    state.change({addingTarget: target})
    try {
      await Promise.all(steps.map(step => onCreateTask(toNewTask(step, chosen, target, now()))))
      if (opening !== openings) return
      const [projectId, ...others] = new Set(steps.map(step => projectIdOf(step, chosen)))
      const workspace =
        others.length > 0 ? undefined : (workspaces.find(({id}) => id === projectId) ?? chosen)
      state.change({phase: 'success', added: {target, count: steps.length, workspace}})
    } catch (error) {
      if (opening === openings)
        state.change({phase: 'error', error: getUserFacingMessage(error, addFailed)})
    } finally {
      if (opening === openings) state.change({addingTarget: null})
    }
  }

  return {
    get: state.get,
    subscribe: state.subscribe,
    setOptions: (next: NextStepsFinderOptions) => void (options = next),
    open() {
      openings += 1
      state.set(OPENED)
    },
    setContext: (context: string) => state.change({context}),
    setContextText: (contextText: string) => state.change({contextText}),
    addToUserContext: (wish: string) =>
      state.change({contextText: appendToUserContextOnce(state.get().contextText, wish)}),
    toggleStep(stepId: string) {
      const {selectedIds} = state.get()
      state.change({
        selectedIds: selectedIds.includes(stepId)
          ? selectedIds.filter(id => id !== stepId)
          : [...selectedIds, stepId],
      })
    },
    requestNextStep,
    addSelectedSteps,
    /** Other steps when some are there already. */
    retry: () => requestNextStep(state.get().steps.length > 0 ? 'regenerate' : 'generate'),
    findAnother: () => state.change({...NOTHING_FOUND, phase: 'input'}),
    changeContext: () => state.change({phase: 'input'}),
  }
}

export type NextStepsFinder = ReturnType<typeof createNextStepsFinder>
