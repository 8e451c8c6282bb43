import {useEffect, useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import type {TaskRun, TaskRunInputPayload} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import {isRefusedByService} from '@/data/flush/send'
import type {AiAgent, Task} from '@/data/types'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {showAlert} from '@/platform/alerts'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useFieldDictation} from '@/voice/useReportSpeech'
import {hasTaskRunInput, serializeTaskRunInput} from '../answers/hitlAnswers'
import {useAnswerDraft} from '../answers/useAnswerDraft'
import {taskRunCopy} from './copy'

export interface AgentTaskRunSheetProps {
  visible: boolean
  task: Task
  run: TaskRun
  agent: AiAgent | null
  onClose: () => void
  onSubmitInput: (payload: TaskRunInputPayload) => Promise<TaskRun | null | undefined>
  onCancel: () => Promise<unknown>
  onOpenResult: (result: {noteId: string | null; url: string | null}) => void
  /** Starts the run again. */
  onRetry: () => Promise<unknown>
}

const isWaiting = ({status}: TaskRun) =>
  ['NEEDS_INPUT', 'NEEDS_REVIEW'].includes(status.toUpperCase())

/** Derives from a run what its sheet shows besides the progress. */
export function deriveRunState(run: TaskRun) {
  const status = run.status.toUpperCase()
  const {inputRequest, requiresInput, inputRequestId} = run
  const isRunWaiting = isWaiting(run)
  const request = isRunWaiting || requiresInput || inputRequestId ? inputRequest : null
  const resultNoteId = run.noteId || run.resultEntityId || null
  return {
    status,
    isWaiting: isRunWaiting,
    isOver: ['COMPLETED', 'FAILED', 'CANCELLED'].includes(status),
    /** The request to answer; null if there is none. */
    request,
    /** True if the run waits for the user, but its request is missing. */
    isRequestMissing: isRunWaiting && !request,
    resultNoteId,
    hasResult: Boolean(resultNoteId || run.resultUrl),
  }
}

/**
 * State and actions of the run sheet. A late reply changes nothing if the sheet was closed or shows
 * another task by then.
 */
export function useRunSheet({
  visible,
  task,
  run,
  onClose,
  onSubmitInput,
  onCancel,
  onRetry,
}: AgentTaskRunSheetProps) {
  const {request, isRequestMissing, status, isOver} = deriveRunState(run)
  const requestId = run.inputRequest?.id ?? null
  const answer = useAnswerDraft(requestId)
  const payload = request && serializeTaskRunInput(request, answer.draft)
  const speech = useFieldDictation()
  const hasInput = payload !== null && hasTaskRunInput(payload)

  // Identifies the run and its request: the error and the busy state are reset when it changes.
  const subject = `${run.id}:${requestId}`
  const {isBusy, run: runAlone} = useSingleFlight(subject)
  /**
   * Error of the last answer or restart. `text` is null if there was none, empty if there is no
   * message for it.
   */
  const [failure, setFailure] = useState<{subject: string; text: string | null}>({
    subject,
    text: null,
  })
  if (failure.subject !== subject) setFailure({subject, text: null})
  const showError = (text: string | null) =>
    setFailure(now => (now.subject === subject ? {subject, text} : now))

  const openCount = useRef(0)
  useEffect(() => () => void (openCount.current += 1), [visible, task.id])
  /** Returns whether the sheet can close: there is no other question, and no outcome to read. */
  const isAnswered = useLatestCallback(
    (answeredId: string) => !isOver && (requestId === null || requestId === answeredId),
  )

  const attempt = (
    action: () => Promise<() => void>,
    onError: (error: unknown, isOpen: boolean) => void,
  ) =>
    runAlone(async () => {
      const initialCount = openCount.current
      const isOpen = () => openCount.current === initialCount
      try {
        const finish = await action()
        if (isOpen()) finish()
      } catch (error) {
        onError(error, isOpen())
      }
    })

  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  const [isRefreshing, setRefreshing] = useState(false)
  const refresh = useLatestCallback(async () => {
    setRefreshing(true)
    // Ignore errors: the next attempt or a socket event brings the run's state.
    const now = await hydrateTaskRun(run.id).catch(() => null)
    setRefreshing(false)
    return now
  })
  const state = `${run.id}:${run.sequence}:${status}`
  const refreshedState = useRef<string | null>(null)
  useEffect(() => {
    if (!visible || !isRequestMissing || refreshedState.current === state) return
    refreshedState.current = state
    void refresh()
  }, [visible, isRequestMissing, state, refresh])

  function send() {
    if (!payload || !hasInput) return
    const {inputRequestId} = payload
    const {settle} = answer
    void attempt(
      async () => {
        showError(null)
        const reply = await onSubmitInput(payload)
        settle('taken')
        const nextId = reply?.inputRequest?.id ?? inputRequestId
        const asksAgain = nextId !== inputRequestId && isWaiting(reply!)
        return () => {
          if (!asksAgain && isAnswered(inputRequestId)) onClose()
        }
      },
      (error, isOpen) => {
        const showSubmitAlert = () => showErrorAlert(taskRunCopy.submitFailed, error)
        if (isOpen) showError(getUserFacingMessage(error, ''))
        else showSubmitAlert()
        // The answer may have reached the service despite the error, or another device may have
        // answered.
        void refresh().then(now => {
          const isGone = now !== null && now.inputRequest?.id !== inputRequestId
          settle(isGone && !isRefusedByService(error) ? 'taken' : 'refused')
          // The sheet's error message disappears with the question, so show an alert.
          if (isOpen && isGone && isRefusedByService(error)) showSubmitAlert()
        })
      },
    )
  }

  const {isWaiting: isAwaitingSpeech, runAfterSpeech} = useFlushSpeech(
    subject,
    speech.flushSpeech,
    send,
  )

  function restart() {
    void attempt(
      async () => {
        showError(null)
        await onRetry()
        return onClose
      },
      (_error, isOpen) => {
        if (isOpen) showError('')
        else showAlert(taskRunCopy.failedTitle, taskRunCopy.retryFailed)
      },
    )
  }

  function cancel() {
    void attempt(
      async () => {
        await onCancel()
        return () => {}
      },
      error => showErrorAlert(taskRunCopy.cancelFailed, error),
    )
  }

  const askToCancel = () => {
    const {cancelTitle, cancelBody, keepWorking, confirmCancel} = taskRunCopy
    showAlert(cancelTitle, cancelBody, [
      {text: keepWorking, style: 'cancel'},
      {text: confirmCancel, style: 'destructive', onPress: cancel},
    ])
  }

  return {
    draft: answer.draft,
    editDraft: (next: Parameters<typeof answer.change>[0]) => {
      showError(null)
      answer.change(next)
    },
    reportSpeech: speech.reportSpeech,
    canSend: hasInput || speech.isListening,
    isBusy: isBusy || isAwaitingSpeech,
    error: failure.text,
    isRefreshing,
    refresh,
    send: runAfterSpeech,
    restart,
    askToCancel,
  }
}
