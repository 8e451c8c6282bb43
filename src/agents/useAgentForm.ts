import {useNavigation, usePreventRemove, useRouter} from 'expo-router'
import {useEffect, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useDataSelector} from '@/data/context'
import type {AiAgent} from '@/data/types'
import {askToDiscard} from '@/editors/askToDiscard'
import {type FormDraft, useRestoredDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useFieldSpeech} from '@/voice/useReportSpeech'
import {
  type AgentForm,
  mergeAgentForm,
  toAgentForm,
  isAgentFormValid,
  areAgentFormsEqual,
  newAgentForm,
  tasksAgentsReturnPath,
  toAgentInput,
} from './agentForm'
import {agentsCopy} from './copy'

interface AgentFormOptions {
  /** None for a new agent. */
  agentId: string | undefined
  /** Whoever came from the tasks goes back to their sheet of agents, else to the list. */
  returnsToTasks: boolean
}

/** One agent's fields, and what is done with the agent. */
export function useAgentForm({agentId: openedId, returnsToTasks}: AgentFormOptions) {
  /** A new agent has one once it is saved. */
  const [agentId, setAgentId] = useState(openedId)
  const place = `agent:${agentId ?? 'new'}`
  const found = useRestoredDraft<FormDraft<AgentForm>>(place)
  const [filled, setFilled] = useState(() => found?.filled ?? newAgentForm())
  const [form, setForm] = useState(found?.form ?? filled)
  const readForm = useLatestCallback(() => form)
  const readAgent = useReadAgent()
  const loading = useLoadAgentForm(agentId, readAgent, agent => {
    setFilled(toAgentForm(agent, filled.avatar))
    setForm(mergeAgentForm(agent, filled, form))
  })

  const createAiAgent = useDataSelector(data => data.createAiAgent)
  const updateAiAgent = useDataSelector(data => data.updateAiAgent)
  const duplicateAiAgent = useDataSelector(data => data.duplicateAiAgent)
  const deleteAiAgent = useDataSelector(data => data.deleteAiAgent)

  const speech = useFieldSpeech()
  const [error, setError] = useState('')
  const work = useSingleFlight()
  const hasChanges = !areAgentFormsEqual(form, filled)
  const leaving = useAgentFormGuard(hasChanges || speech.isListening, work.isBusy)
  // The answer to a save may come when the app is in the background.
  useDraftPersistence(place, () => (hasChanges && !leaving.hasBegun ? {filled, form} : null))
  /**
   * Leads to the agents when it is done, with the one pointed at that comes back. Whoever has gone on
   * writing meanwhile stays with it.
   */
  const run = (
    action: () => Promise<{id: string} | void>,
    wordFailure: (error: unknown) => string,
    onStay?: (id: string) => void,
  ) =>
    work.run(async () => {
      setError('')
      try {
        const id = (await action())?.id
        if (id && !areAgentFormsEqual(form, readForm())) return onStay?.(id)
        const list = id
          ? (`/(tabs)/agents?highlight=${encodeURIComponent(id)}` as const)
          : '/(tabs)/agents'
        leaving.goTo(returnsToTasks ? tasksAgentsReturnPath(id) : list)
      } catch (failure) {
        setError(wordFailure(failure))
      }
    })

  async function save() {
    if (!agentId) return createAiAgent(toAgentInput(form, agentId))
    const agent = await readAgent(agentId)
    const changed = agent ? mergeAgentForm(agent, filled, form) : form
    return updateAiAgent(agentId, toAgentInput(changed, agentId))
  }

  const {updateFailed, createFailed, duplicateFailed, deleteFailed} = agentsCopy
  const {isWaiting, runAfterSpeech} = useFlushSpeech(place, speech.flushSpeech, () => {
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
  // Words that are still being recognized count as instructions.
  const spokenForm = speech.isListening ? {...form, instructions: form.instructions || '…'} : form
  return {
    ...loading,
    agentId,
    form,
    change: (next: Partial<AgentForm>) => setForm(now => ({...now, ...next})),
    canSubmit: isAgentFormValid(spokenForm) && !isBusy,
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
      // The copy is made from what is saved, and takes this form's place.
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

/** Gives the agent as it is now, whatever another device wrote in it since it was last listed. */
function useReadAgent() {
  const loadAiAgent = useDataSelector(data => data.loadAiAgent)
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)
  return async (agentId: string) => {
    await loadAccountAiAgents({force: true}).catch(() => {})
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

/** However the user leaves: unsaved work is asked about, and work under way is waited for. */
function useAgentFormGuard(hasChanges: boolean, isBusy: boolean) {
  const router = useRouter()
  const navigation = useNavigation()
  // The page lets go only once it has been drawn without changes to keep.
  const [departure, setDeparture] = useState<{leave: () => void} | null>(null)
  useUnsavedChangesGuard(() => hasChanges && !departure)
  usePreventRemove(hasChanges && !departure, ({data}) => {
    if (isBusy) return
    askToDiscard(() => setDeparture({leave: () => navigation.dispatch(data.action)}))
  })
  useEffect(() => departure?.leave(), [departure])
  return {
    hasBegun: departure !== null,
    goTo: (path: Parameters<typeof router.dismissTo>[0]) =>
      setDeparture({leave: () => router.dismissTo(path)}),
  }
}
