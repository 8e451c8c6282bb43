import {useEffect, useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import type {TaskRun} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import {isRefusedByService} from '@/data/flush/send'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {showAlert} from '@/platform/alerts'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {useFieldSpeech} from '@/voice/useReportSpeech'
import {hasTaskRunInput, serializeTaskRunInput} from '../answers/hitlAnswers'
import {useAnswerDraft} from '../answers/useAnswerDraft'
import {taskRunCopy} from './copy'
import type {AgentTaskRunSheetProps} from './runSheetProps'

const isWaiting = ({status}: TaskRun) =>
  ['NEEDS_INPUT', 'NEEDS_REVIEW'].includes(status.toUpperCase())

/** What a run shows besides its progress. */
export function deriveRunState(run: TaskRun) {
  const status = run.status.toUpperCase()
  const {inputRequest, requiresInput, inputRequestId} = run
  const waits = isWaiting(run)
  const request = waits || requiresInput || inputRequestId ? inputRequest : null
  const resultNoteId = run.noteId || run.resultEntityId || null
  return {
    status,
    isWaiting: waits,
    isOver: ['COMPLETED', 'FAILED', 'CANCELLED'].includes(status),
    /** The question to answer. */
    request,
    /** It waits for the user, but nothing says what for. */
    isRequestMissing: waits && !request,
    resultNoteId,
    hasResult: Boolean(resultNoteId || run.resultUrl),
  }
}

/** What the user does about a run. Whatever ends late changes only the sheet that it was begun in. */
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
  const answer = useAnswerDraft(run.id, requestId)
  const payload = request && serializeTaskRunInput(request, answer.draft)
  const speech = useFieldSpeech()
  const hasInput = payload !== null && hasTaskRunInput(payload)

  // Another question, or none any more, leaves nothing of the last one.
  const subject = `${run.id}:${requestId}`
  const {isBusy, run: runAlone} = useSingleFlight(subject)
  /** Why the answer or the new start failed; empty when there are no words for it. */
  const [failure, setFailure] = useState<{subject: string; text: string | null}>({
    subject,
    text: null,
  })
  if (failure.subject !== subject) setFailure({subject, text: null})
  const showError = (text: string | null) =>
    setFailure(now => (now.subject === subject ? {subject, text} : now))

  const opening = useRef(0)
  useEffect(() => () => void (opening.current += 1), [visible, task.id])
  /** Nothing is left to do here: no other question, and no end that the user has yet to read. */
  const isAnswered = useLatestCallback(
    (answeredId: string) => !isOver && (requestId === null || requestId === answeredId),
  )

  const attempt = (
    action: () => Promise<() => void>,
    tell: (error: unknown, isOpen: boolean) => void,
  ) =>
    runAlone(async () => {
      const begun = opening.current
      const isOpen = () => opening.current === begun
      try {
        const finish = await action()
        if (isOpen()) finish()
      } catch (error) {
        tell(error, isOpen())
      }
    })

  const hydrateTaskRun = useDataSelector(data => data.hydrateTaskRun)
  const [isRefreshing, setRefreshing] = useState(false)
  const refresh = useLatestCallback(async () => {
    setRefreshing(true)
    // What can't be read now comes with the next try or over the socket.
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
    const settle = answer.beginSubmit()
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
        const tell = () => showErrorAlert(taskRunCopy.submitFailed, error)
        if (isOpen) showError(getUserFacingMessage(error, ''))
        else tell()
        // The answer may have arrived all the same, or somebody else's.
        void refresh().then(now => {
          const isGone = now !== null && now.inputRequest?.id !== inputRequestId
          settle(isGone && !isRefusedByService(error) ? 'taken' : 'refused')
          // With the question goes the place that says why this answer wasn't taken.
          if (isOpen && isGone && isRefusedByService(error)) tell()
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
    unsentText: answer.unsentText,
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
