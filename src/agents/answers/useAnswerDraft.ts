import {use, useEffect, useState} from 'react'
import {DataContext} from '@/data/context'
import {useUnloadQuestion} from '@/editors/useUnsavedWork'
import {type AnswerFate, EMPTY_TASK_RUN_INPUT_DRAFT, type TaskRunInputDraft} from '../hitlAnswers'

interface Answers {
  /** By request. */
  drafts: Map<string, TaskRunInputDraft>
  /** Requests whose answer has been sent, and may have been taken. */
  sent: Set<string>
}

/** By account, whose store they go with. */
const answersOfAccounts = new WeakMap<object, Answers>()

function answersOf(store: object): Answers {
  const answers = answersOfAccounts.get(store) ?? {drafts: new Map(), sent: new Set()}
  answersOfAccounts.set(store, answers)
  return answers
}

const typedIn = ({questionTexts, freeResponse}: TaskRunInputDraft) =>
  [...Object.values(questionTexts), freeResponse]
    .map(text => text.trim())
    .filter(Boolean)
    .join('\n')

interface AnswerState {
  runId: string | null
  requestId: string | null
  draft: TaskRunInputDraft
  /** Typed for an earlier request of this run, which went before it was sent. */
  unsentText: string
}

/**
 * The answer to a run's request, empty for each new one. Whoever closes the form to look something up finds
 * the answer again, until it is sent. Nothing changes while no run is known.
 */
export function useAnswerDraft(runId: string | null, requestId: string | null) {
  const {drafts, sent} = answersOf(use(DataContext)!)
  const turnTo = (unsentText: string): AnswerState => ({
    runId,
    requestId,
    draft: (requestId !== null && drafts.get(requestId)) || EMPTY_TASK_RUN_INPUT_DRAFT,
    unsentText,
  })
  const [state, setState] = useState(() => turnTo(''))
  const {draft, unsentText} = state
  if (runId !== null && state.runId !== runId) setState(turnTo(''))
  else if (runId !== null && state.requestId !== requestId) {
    const left =
      state.requestId !== null && !sent.has(state.requestId) && drafts.get(state.requestId)
    setState(turnTo((left && typedIn(left)) || unsentText))
  }
  useEffect(() => {
    if (state.requestId !== null && draft !== EMPTY_TASK_RUN_INPUT_DRAFT) {
      drafts.set(state.requestId, draft)
    }
  }, [drafts, state.requestId, draft])
  useUnloadQuestion(() => state.requestId !== null && typedIn(draft) !== '')
  const [isListening, setListening] = useState(false)
  return {
    draft,
    unsentText,
    /** Somebody speaks, so more is to come. */
    isListening,
    setListening,
    /** A change for a request that is no longer asked comes too late. */
    change: (next: (draft: TaskRunInputDraft) => TaskRunInputDraft) =>
      setState(now => (now.requestId === requestId ? {...now, draft: next(now.draft)} : now)),
    /** The draft leaves, but is kept until the returned function learns that it isn't needed any more. */
    release() {
      if (requestId !== null) sent.add(requestId)
      setState(now => ({...now, unsentText: ''}))
      return (fate: AnswerFate) => {
        if (requestId !== null) {
          sent.delete(requestId)
          if (fate !== 'refused') drafts.delete(requestId)
        }
        setState(now => {
          const isAsked = now.requestId === requestId
          if (now.runId !== runId || (isAsked && fate === 'refused')) return now
          return {
            ...now,
            ...(isAsked && {draft: EMPTY_TASK_RUN_INPUT_DRAFT}),
            ...(fate !== 'taken' && {unsentText: typedIn(draft)}),
          }
        })
      }
    },
  }
}
