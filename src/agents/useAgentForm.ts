import {useNavigation, usePreventRemove, useRouter} from 'expo-router'
import {useEffect, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useDataSelector} from '@/data/context'
import {isDeepEqual} from '@/data/model/lists'
import type {AiAgent} from '@/data/types'
import {askToDiscard} from '@/editors/askToDiscard'
import {
  type FormDraft,
  mergeDraftIntoForm,
  useRestoredDraft,
  useDraftPersistence,
} from '@/editors/draftPersistence'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useFieldDictation} from '@/voice/useReportSpeech'
import {
  type AgentForm,
  toAgentForm,
  isAgentFormValid,
  newAgentForm,
  tasksAgentsReturnPath,
  toAgentInput,
} from './agentForm'
import {agentsCopy} from './copy'

interface AgentFormOptions {
  /** Undefined for a new agent. */
  agentId: string | undefined
  /**
   * If true, the form returns to the agents sheet of the tasks tab instead of the agents screen.
   */
  returnsToTasks: boolean
}

/** State and actions of the agent form. */
export function useAgentForm({agentId: openedId, returnsToTasks}: AgentFormOptions) {
  /** Undefined until a new agent is saved. */
  const [agentId, setAgentId] = useState(openedId)
  const draftKey = `agent:${agentId ?? 'new'}`
  const restoredDraft = useRestoredDraft<FormDraft<AgentForm>>(draftKey)
  const [filled, setFilled] = useState(() => restoredDraft?.filled ?? newAgentForm())
  const [form, setForm] = useState(restoredDraft?.form ?? filled)
  const readForm = useLatestCallback(() => form)
  const readAgent = useReadAgent()
  /** Returns the latest version of the agent with the user's edits. */
  const mergeEdits = (agent: AiAgent) =>
    mergeDraftIntoForm({form, filled}, toAgentForm(agent, filled.avatar))
  const loading = useLoadAgentForm(agentId, readAgent, agent => {
    setFilled(toAgentForm(agent, filled.avatar))
    setForm(mergeEdits(agent))
  })

  const createAiAgent = useDataSelector(data => data.createAiAgent)
  const updateAiAgent = useDataSelector(data => data.updateAiAgent)
  const duplicateAiAgent = useDataSelector(data => data.duplicateAiAgent)
  const deleteAiAgent = useDataSelector(data => data.deleteAiAgent)

  const speech = useFieldDictation()
  const [error, setError] = useState('')
  const work = useSingleFlight()
  const hasChanges = !isDeepEqual(form, filled)
  const leaving = useAgentFormGuard(hasChanges || speech.isListening, work.isBusy)
  // Once the agent is saved, no draft may be persisted, even if the app is in the background.
  useDraftPersistence(draftKey, () => (hasChanges && !leaving.hasBegun ? {filled, form} : null))
  /**
   * Runs an action and then returns to the agents list, with the resulting agent highlighted. If
   * the user has edited the form meanwhile, it stays open and `onStay` is called.
   */
  const run = (
    action: () => Promise<{id: string} | void>,
    getErrorText: (error: unknown) => string,
    onStay?: (id: string) => void,
  ) =>
    work.run(async () => {
      setError('')
      try {
        const id = (await action())?.id
        if (id && !isDeepEqual(form, readForm())) return onStay?.(id)
        const list = id
          ? (`/(tabs)/agents?highlight=${encodeURIComponent(id)}` as const)
          : '/(tabs)/agents'
        leaving.goTo(returnsToTasks ? tasksAgentsReturnPath(id) : list)
      } catch (failure) {
        setError(getErrorText(failure))
      }
    })

  async function save() {
    if (!agentId) return createAiAgent(toAgentInput(form, agentId))
    const agent = await readAgent(agentId)
    // Saving sends all fields, so the unedited ones must contain changes from other devices.
    return updateAiAgent(agentId, toAgentInput(agent ? mergeEdits(agent) : form, agentId))
  }

  const {updateFailed, createFailed, duplicateFailed, deleteFailed} = agentsCopy
  const {isWaiting, runAfterSpeech} = useFlushSpeech(draftKey, speech.flushSpeech, () => {
    if (!isAgentFormValid(form)) return
    void run(
      save,
      failure => getUserFacingMessage(failure, agentId ? updateFailed : createFailed),
      savedId => {
        setAgentId(savedId)
        setFilled(form)
      },
    )
  })
  const isBusy = work.isBusy || leaving.hasBegun || isWaiting
  return {
    ...loading,
    agentId,
    form,
    change: (next: Partial<AgentForm>) => setForm(now => ({...now, ...next})),
    canSubmit: isAgentFormValid(form, speech.isListening) && !isBusy,
    reportSpeech: speech.reportSpeech,
    isBusy,
    error,
    submit: runAfterSpeech,
    duplicate: () => {
      const duplicate = () =>
        void run(
          () => duplicateAiAgent(agentId!),
          failure => getUserFacingMessage(failure, duplicateFailed),
        )
      // Duplicating copies the saved agent and leaves this form, so unsaved changes would be lost.
      if (hasChanges) askToDiscard(duplicate)
      else duplicate()
    },
    remove: () =>
      run(
        () => deleteAiAgent(agentId!),
        () => deleteFailed,
      ),
  }
}

/** Returns a function that loads the latest version of an agent from the service. */
function useReadAgent() {
  const loadAiAgent = useDataSelector(data => data.loadAiAgent)
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  return async (agentId: string) => {
    await loadAccountAiAgents({force: true})
    return loadAiAgent(agentId)
  }
}

/**
 * Loads the agent when the form opens and when the user retries. A listed agent is shown at once and updated when
 * the service replies.
 */
function useLoadAgentForm(
  agentId: string | undefined,
  readAgent: (agentId: string) => Promise<AiAgent | null>,
  onLoad: (agent: AiAgent) => void,
) {
  const loadAiAgent = useDataSelector(data => data.loadAiAgent)
  const show = useLatestCallback(onLoad)
  const [isLoading, setLoading] = useState(Boolean(agentId))
  const [loadError, setLoadError] = useState('')
  const load = useLatestCallback(async () => {
    if (!agentId) return
    setLoading(true)
    setLoadError('')
    try {
      const agent = await loadAiAgent(agentId)
      if (agent) show(agent)
      else setLoadError(agentsCopy.loadFailed)
      void readAgent(agentId).then(
        latest => latest && show(latest),
        () => {},
      )
    } catch (error) {
      setLoadError(getUserFacingMessage(error, agentsCopy.loadFailed))
    }
    setLoading(false)
  })
  useEffect(() => void load(), [load])
  return {isLoading, loadError, reload: () => void load()}
}

/**
 * Asks before the user leaves with unsaved changes, and blocks leaving while a request is in
 * flight.
 */
function useAgentFormGuard(hasChanges: boolean, isBusy: boolean) {
  const router = useRouter()
  const navigation = useNavigation()
  // Navigation is only possible after a render without unsaved changes, so it happens in an effect.
  const [pendingNavigation, setPendingNavigation] = useState<{leave: () => void} | null>(null)
  useUnsavedChangesGuard(() => hasChanges && !pendingNavigation)
  usePreventRemove(hasChanges && !pendingNavigation, ({data}) => {
    if (isBusy) return
    askToDiscard(() => setPendingNavigation({leave: () => navigation.dispatch(data.action)}))
  })
  useEffect(() => pendingNavigation?.leave(), [pendingNavigation])
  return {
    hasBegun: pendingNavigation !== null,
    goTo: (path: Parameters<typeof router.dismissTo>[0]) =>
      setPendingNavigation({leave: () => router.dismissTo(path)}),
  }
}
