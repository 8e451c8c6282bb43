import {use, useEffect, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext} from '@/data/context'
import {readPersistedDraft, persistDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useBeforeUnloadPrompt} from '@/editors/useUnsavedChangesGuard'
import {createStore} from '@/platform/createStore'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {type AnswerOutcome, EMPTY_TASK_RUN_INPUT_DRAFT, type TaskRunInputDraft} from './hitlAnswers'

/** Drafts by request ID. */
type Drafts = Readonly<Record<string, TaskRunInputDraft | undefined>>

const createDrafts = () => createStore<Drafts>({})

/** Keyed by the account's data store, so that the drafts are discarded with it. */
const draftsByStore = new WeakMap<object, ReturnType<typeof createDrafts>>()

function getDrafts(dataStore: object) {
  const drafts = draftsByStore.get(dataStore) ?? createDrafts()
  draftsByStore.set(dataStore, drafts)
  return drafts
}

const hasText = ({questionTexts, freeResponse}: TaskRunInputDraft) =>
  [...Object.values(questionTexts), freeResponse].some(text => text.trim() !== '')

/** Returns the draft of the answer to a run's current request. It is kept until the answer is accepted. */
export function useAnswerDraft(requestId: string | null) {
  const drafts = getDrafts(use(DataContext)!)
  const all = useSyncExternalStore(drafts.subscribe, drafts.get, drafts.get)
  const draft = (requestId !== null && all[requestId]) || EMPTY_TASK_RUN_INPUT_DRAFT
  useBeforeUnloadPrompt(() => hasText(draft))

  const userId = useAuth().user?.id ?? null
  useEffect(() => {
    if (requestId === null || drafts.get()[requestId]) return
    const persisted = readPersistedDraft<TaskRunInputDraft>(userId, requestId)
    if (persisted) drafts.change({[requestId]: persisted})
  }, [drafts, userId, requestId])
  const getDraftWithText = (id: string) => {
    const current = drafts.get()[id]
    return current && hasText(current) ? current : null
  }
  useDraftPersistence(requestId, getDraftWithText, {keepOnUnmount: true})
  const isOpen = useLatestCallback((id: string) => id === requestId)
  return {
    draft,
    change: (next: (draft: TaskRunInputDraft) => TaskRunInputDraft) => {
      // Ignore late dictation for a request that is no longer open.
      if (requestId === null || !isOpen(requestId)) return
      drafts.change({[requestId]: next(drafts.get()[requestId] ?? EMPTY_TASK_RUN_INPUT_DRAFT)})
    },
    /** Deletes the draft unless the answer was refused. */
    settle: (outcome: AnswerOutcome) => {
      if (outcome === 'refused' || requestId === null) return
      drafts.change({[requestId]: undefined})
      // Clear the persisted draft here, because the form may already have unmounted.
      if (userId !== null) persistDraft(userId, requestId, null)
    },
  }
}
