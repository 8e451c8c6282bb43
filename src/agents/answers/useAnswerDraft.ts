import {use, useEffect, useState} from 'react'
import {DataContext} from '@/data/context'
import {useUnloadQuestion} from '@/editors/useUnsavedWork'
import {EMPTY_TASK_RUN_INPUT_DRAFT, type TaskRunInputDraft} from '../hitlAnswers'

type Drafts = Map<string, TaskRunInputDraft>

/** By account, whose store they go with. */
const draftsOfAccounts = new WeakMap<object, Drafts>()

function draftsOf(store: object): Drafts {
  const drafts = draftsOfAccounts.get(store) ?? new Map<string, TaskRunInputDraft>()
  draftsOfAccounts.set(store, drafts)
  return drafts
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
  const drafts = draftsOf(use(DataContext)!)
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
    const left = state.requestId !== null && drafts.get(state.requestId)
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
    /** The draft leaves. Hands out what brings it back, or only its text when the questions have changed. */
    release() {
      if (requestId !== null) drafts.delete(requestId)
      setState(now => ({...now, unsentText: ''}))
      return (isOutdated = false) => {
        if (requestId !== null && !isOutdated) drafts.set(requestId, draft)
        setState(now => {
          const isAsked = now.requestId === requestId
          if (now.runId !== runId || (isAsked && !isOutdated)) return now
          const nextDraft = isAsked ? EMPTY_TASK_RUN_INPUT_DRAFT : now.draft
          return {...now, draft: nextDraft, unsentText: typedIn(draft)}
        })
      }
    },
  }
}
