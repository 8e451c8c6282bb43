import {use, useEffect, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext} from '@/data/context'
import {readPersistedDraft, persistDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useBeforeUnloadPrompt} from '@/editors/useUnsavedChangesGuard'
import {createStore} from '@/platform/createStore'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {type AnswerOutcome, EMPTY_TASK_RUN_INPUT_DRAFT, type TaskRunInputDraft} from './hitlAnswers'

interface Answer {
  draft: TaskRunInputDraft
  /** True while the answer is in flight. The service may already have accepted it. */
  isSent: boolean
}

const EMPTY_ANSWER: Answer = {draft: EMPTY_TASK_RUN_INPUT_DRAFT, isSent: false}

/** Answers by request ID. */
type Answers = Readonly<Record<string, Answer | undefined>>

const createAnswers = () => createStore<Answers>({})

/** Keyed by the account's data store, so that the answers are discarded with it. */
const answersByStore = new WeakMap<object, ReturnType<typeof createAnswers>>()

function getAnswers(dataStore: object) {
  const answers = answersByStore.get(dataStore) ?? createAnswers()
  answersByStore.set(dataStore, answers)
  return answers
}

const getTypedText = ({questionTexts, freeResponse}: TaskRunInputDraft) =>
  [...Object.values(questionTexts), freeResponse]
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n')

/**
 * Returns the draft of the answer to a run's current request. It survives closing the form until it
 * is sent. While `runId` is null because the run isn't loaded, nothing changes.
 */
export function useAnswerDraft(runId: string | null, requestId: string | null) {
  const answers = getAnswers(use(DataContext)!)
  const all = useSyncExternalStore(answers.subscribe, answers.get, answers.get)
  const [request, setRequest] = useState({
    runId,
    requestId,
    /**
     * Text typed for an earlier request of this run, which was closed before the answer was sent.
     */
    unsentText: '',
  })
  const answer = request.requestId === null ? undefined : all[request.requestId]
  if (runId !== null && request.runId !== runId) setRequest({runId, requestId, unsentText: ''})
  else if (runId !== null && request.requestId !== requestId) {
    const unsentText = answer && !answer.isSent ? getTypedText(answer.draft) : ''
    setRequest({runId, requestId, unsentText: unsentText || request.unsentText})
  }
  const {draft} = answer ?? EMPTY_ANSWER
  useBeforeUnloadPrompt(() => getTypedText(draft) !== '')

  const userId = useAuth().user?.id ?? null
  useEffect(() => {
    if (requestId === null || answers.get()[requestId]) return
    const kept = readPersistedDraft<TaskRunInputDraft>(userId, requestId)
    if (kept) answers.change({[requestId]: {draft: kept, isSent: false}})
  }, [answers, userId, requestId])
  // Answers in flight are persisted, too: if one doesn't reach the service, its question is still
  // open.
  const readTyped = (id: string) => {
    const typed = (answers.get()[id] ?? EMPTY_ANSWER).draft
    return getTypedText(typed) === '' ? null : typed
  }
  useDraftPersistence(requestId, readTyped, {keepOnUnmount: true})
  const isAsked = useLatestCallback((id: string) => id === requestId)
  return {
    draft,
    unsentText: request.unsentText,
    change: (next: (draft: TaskRunInputDraft) => TaskRunInputDraft) => {
      // Ignore late dictation for a request that is no longer open.
      if (requestId === null || !isAsked(requestId)) return
      const {draft: now, isSent} = answers.get()[requestId] ?? EMPTY_ANSWER
      answers.change({[requestId]: {draft: next(now), isSent}})
    },
    /**
     * Marks the answer as sent. The draft is kept until the returned function is called with the
     * outcome.
     */
    beginSubmit() {
      const mark = (isSent: boolean) => {
        const now = requestId !== null && answers.get()[requestId]
        if (now) answers.change({[requestId]: {...now, isSent}})
      }
      mark(true)
      setRequest(now => ({...now, unsentText: ''}))
      return (outcome: AnswerOutcome) => {
        if (outcome === 'refused') mark(false)
        else if (requestId !== null) {
          answers.change({[requestId]: undefined})
          // Clear the persisted draft here, because the form may already have unmounted.
          if (userId !== null) persistDraft(userId, requestId, null)
        }
        setRequest(now => {
          const staysInField = outcome === 'refused' && now.requestId === requestId
          if (now.runId !== runId || outcome === 'taken' || staysInField) return now
          return {...now, unsentText: getTypedText(draft)}
        })
      }
    },
  }
}
