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
  /** It may have been taken. */
  isSent: boolean
}

const NONE: Answer = {draft: EMPTY_TASK_RUN_INPUT_DRAFT, isSent: false}

/** By request. */
type Answers = Readonly<Record<string, Answer | undefined>>

const createAnswers = () => createStore<Answers>({})

/** By account, whose store they go with. */
const answersOfAccounts = new WeakMap<object, ReturnType<typeof createAnswers>>()

function answersOf(account: object) {
  const answers = answersOfAccounts.get(account) ?? createAnswers()
  answersOfAccounts.set(account, answers)
  return answers
}

const typedIn = ({questionTexts, freeResponse}: TaskRunInputDraft) =>
  [...Object.values(questionTexts), freeResponse]
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n')

/**
 * The answer to a run's request, empty for each new one. Whoever closes the form to look something up finds
 * the answer again, until it is sent. Nothing changes while no run is known.
 */
export function useAnswerDraft(runId: string | null, requestId: string | null) {
  const answers = answersOf(use(DataContext)!)
  const all = useSyncExternalStore(answers.subscribe, answers.get, answers.get)
  const [asked, setAsked] = useState({
    runId,
    requestId,
    /** Typed for an earlier request of this run, which went before it was sent. */
    unsentText: '',
  })
  const answer = asked.requestId === null ? undefined : all[asked.requestId]
  if (runId !== null && asked.runId !== runId) setAsked({runId, requestId, unsentText: ''})
  else if (runId !== null && asked.requestId !== requestId) {
    const left = answer && !answer.isSent ? typedIn(answer.draft) : ''
    setAsked({runId, requestId, unsentText: left || asked.unsentText})
  }
  const {draft} = answer ?? NONE
  useBeforeUnloadPrompt(() => typedIn(draft) !== '')

  const userId = useAuth().user?.id ?? null
  useEffect(() => {
    if (requestId === null || answers.get()[requestId]) return
    const kept = readPersistedDraft<TaskRunInputDraft>(userId, requestId)
    if (kept) answers.change({[requestId]: {draft: kept, isSent: false}})
  }, [answers, userId, requestId])
  // One that is on its way, too: if it doesn't arrive, the question is still there.
  const readTyped = (id: string) => {
    const typed = (answers.get()[id] ?? NONE).draft
    return typedIn(typed) === '' ? null : typed
  }
  useDraftPersistence(requestId, readTyped, {keepOnUnmount: true})
  const isAsked = useLatestCallback((id: string) => id === requestId)
  return {
    draft,
    unsentText: asked.unsentText,
    change: (next: (draft: TaskRunInputDraft) => TaskRunInputDraft) => {
      // Words for a request that is no longer asked come too late.
      if (requestId === null || !isAsked(requestId)) return
      const {draft: now, isSent} = answers.get()[requestId] ?? NONE
      answers.change({[requestId]: {draft: next(now), isSent}})
    },
    /** The draft leaves, but is kept until the returned function learns that it isn't needed any more. */
    beginSubmit() {
      const mark = (isSent: boolean) => {
        const now = requestId !== null && answers.get()[requestId]
        if (now) answers.change({[requestId]: {...now, isSent}})
      }
      mark(true)
      setAsked(now => ({...now, unsentText: ''}))
      return (fate: AnswerOutcome) => {
        if (fate === 'refused') mark(false)
        else if (requestId !== null) {
          answers.change({[requestId]: undefined})
          // The form may have gone before.
          if (userId !== null) persistDraft(userId, requestId, null)
        }
        setAsked(now => {
          const staysInField = fate === 'refused' && now.requestId === requestId
          if (now.runId !== runId || fate === 'taken' || staysInField) return now
          return {...now, unsentText: typedIn(draft)}
        })
      }
    },
  }
}
