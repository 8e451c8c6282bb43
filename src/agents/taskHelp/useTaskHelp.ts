import {useEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {useDataSelector} from '@/data/context'
import type {Task} from '@/data/types'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {systemClock} from '@/platform/clock'
import {useKeepAwake} from '@/platform/keepAwake'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useFieldDictation} from '@/voice/useReportSpeech'
import {hasTaskRunInput, serializeTaskRunInput} from '../answers/hitlAnswers'
import {useAnswerDraft} from '../answers/useAnswerDraft'
import {createTaskHelp} from './createTaskHelp'
import {isTaskHelpPending, isTaskHelpRunActive} from './taskHelpStatus'
import {taskHelpRunIndex} from './runIndex'
import {getDeviceSettingsSnapshot, loadUserSettingsSnapshot} from './settingsSnapshot'

/** Polling interval, for updates that the socket missed. */
const POLL_MS = 10_000

const UPDATED_EVENT = 'TASK_HELP_RUN_UPDATED'

interface HelpedTaskOptions {
  visible: boolean
  task: Task | null
  resumeRunId: string | null
}

/** State and actions of task help while its sheet is open. */
export function useTaskHelp({visible, task, resumeRunId}: HelpedTaskOptions) {
  const {apiFetch, user} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const createSubtask = useDataSelector(data => data.createSubtask)
  const ensureTaskSynced = useDataSelector(data => data.ensureTaskSynced)
  const subscribeRealtime = useDataSelector(data => data.subscribeRealtime)
  const userId = user?.id

  const [settings, setSettings] = useState(getDeviceSettingsSnapshot)
  const loadSettings = async () => {
    const loaded = await loadUserSettingsSnapshot(apiFetch, userId)
    setSettings(loaded)
    return loaded
  }
  const getDependencies = useLatestCallback(() => ({
    apiFetch,
    requestConsent: () => requestAiConsent({dataLabel: 'задачи и ответов на уточнения'}),
    loadSettings,
    ensureTaskSynced,
    createSubtask,
  }))
  const [help] = useState(() =>
    createTaskHelp(getDependencies, {clock: systemClock, index: taskHelpRunIndex}),
  )
  const view = useSyncExternalStore(help.subscribe, help.get, help.get)
  const {run} = view

  const taskId = task?.id
  const isOpen = visible && taskId !== undefined
  const open = useLatestCallback(() => void help.open(task!, resumeRunId))
  useEffect(() => {
    if (!isOpen) return
    open()
    return help.hide
  }, [help, open, isOpen, taskId, resumeRunId])

  useEffect(() => {
    if (!visible) return
    let isCurrent = true
    void loadUserSettingsSnapshot(apiFetch, userId).then(loaded => {
      if (isCurrent) setSettings(loaded)
    })
    return () => void (isCurrent = false)
  }, [visible, apiFetch, userId])

  useEffect(
    () => (isOpen ? subscribeRealtime(UPDATED_EVENT, help.receive) : undefined),
    [help, isOpen, taskId, subscribeRealtime],
  )

  const isFollowing = isOpen && isTaskHelpRunActive(run.status)
  useEffect(() => {
    if (!isFollowing) return
    const timer = setInterval(() => void help.refetchRun(), POLL_MS)
    return () => clearInterval(timer)
  }, [help, isFollowing, task, apiFetch])

  useKeepAwake('tandeo-task-help', visible && isTaskHelpPending(run.status))

  const {inputRequest, revision} = run
  const answer = useAnswerDraft(inputRequest?.id ?? null)
  const {draft, change} = answer
  // The service only accepts answers to the revision that the user has seen.
  const payload =
    inputRequest && revision !== null
      ? serializeTaskRunInput(inputRequest, draft, {expectedRevision: revision})
      : null
  const hasInput = payload !== null && hasTaskRunInput(payload)
  const speech = useFieldDictation()
  const {isWaiting, runAfterSpeech} = useFlushSpeech(
    inputRequest?.id ?? null,
    speech.flushSpeech,
    () => {
      if (!hasInput || help.get().isSending) return
      void help.submitAnswer(payload).then(answer.settle)
    },
  )

  return {
    help,
    view: isWaiting ? {...view, isSending: true} : view,
    settings,
    draft,
    editDraft: (next: Parameters<typeof change>[0]) => {
      help.clearInputError()
      change(next)
    },
    reportSpeech: speech.reportSpeech,
    canSend: hasInput || speech.isListening,
    send: runAfterSpeech,
  }
}

export type TaskHelpModel = ReturnType<typeof useTaskHelp>
