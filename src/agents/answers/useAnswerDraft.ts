import {use, useEffect, useState} from 'react'
import {DataContext} from '@/data/context'
import {EMPTY_TASK_RUN_INPUT_DRAFT, type TaskRunInputDraft} from '../hitlAnswers'

type Drafts = Map<string, TaskRunInputDraft>

/** By account, whose store they go with. */
const draftsOfAccounts = new WeakMap<object, Drafts>()

function draftsOf(store: object): Drafts {
  const drafts = draftsOfAccounts.get(store) ?? new Map<string, TaskRunInputDraft>()
  draftsOfAccounts.set(store, drafts)
  return drafts
}

/**
 * The answer to a request, empty for each new one. Whoever closes the form to look something up finds the
 * answer again, until it is sent.
 */
export function useAnswerDraft(requestId: string | null) {
  const drafts = draftsOf(use(DataContext)!)
  const begin = () => ({
    requestId,
    draft: (requestId !== null && drafts.get(requestId)) || EMPTY_TASK_RUN_INPUT_DRAFT,
  })
  const [state, setState] = useState(begin)
  if (state.requestId !== requestId) setState(begin())
  const {draft} = state
  useEffect(() => {
    if (state.requestId !== null && draft !== EMPTY_TASK_RUN_INPUT_DRAFT) {
      drafts.set(state.requestId, draft)
    }
  }, [drafts, state.requestId, draft])
  const [isListening, setListening] = useState(false)
  return {
    draft,
    /** Somebody speaks, so more is to come. */
    isListening,
    setListening,
    /** A change for a request that is no longer asked comes too late. */
    change: (next: (draft: TaskRunInputDraft) => TaskRunInputDraft) =>
      setState(now => (now.requestId === requestId ? {...now, draft: next(now.draft)} : now)),
    forget: (sentId: string) => void drafts.delete(sentId),
  }
}
