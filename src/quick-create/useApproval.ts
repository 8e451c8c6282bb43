import type {Dispatch} from 'react'
import {tellFailure} from '@/auth/api/tellFailure'
import {useDataSelector} from '@/data/context'
import {analytics} from '@/platform/analytics/analytics'
import {untilGone, useOneAtATime} from '@/ui/useOneAtATime'
import {countOf, createBatch, getBatch, sizeOf} from './approval'
import {quickCreateCopy} from './copy'
import type {DetectedDrafts, DraftsAction} from './drafts'

/** How long the drafts show that they have been created. */
const SUCCESS_MS = 700

interface ApprovalSource {
  drafts: DetectedDrafts
  change: Dispatch<DraftsAction>
  /** Before anything is created. */
  onBegin: () => void
  onSaved: (count: number) => void
  /** Every draft has been created. */
  onDone: () => void
}

/** Creates the drafts together. What fails stays in the list, to be tried again. */
export function useApproval({drafts, change, onBegin, onSaved, onDone}: ApprovalSource) {
  const createTask = useDataSelector(data => data.createTask)
  const createEvent = useDataSelector(data => data.createEvent)
  const createNote = useDataSelector(data => data.createNote)
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  const {isBusy: isApproving, run} = useOneAtATime()
  const batch = getBatch(drafts)

  async function create() {
    const counts = countOf(batch)
    analytics.capture('smart capture confirmed', counts)
    onBegin()
    change({type: 'begin', keys: Object.values(batch).flatMap(list => list.map(({key}) => key))})
    const errors = await createBatch(batch, {createTask, createEvent, createNote}, (key, status) =>
      change({type: 'status', key, status}),
    )
    const created = sizeOf(batch) - errors.length
    analytics.capture('smart capture saved', {
      ...counts,
      created_count: created,
      failed_count: errors.length,
    })
    if (created > 0) onSaved(created)
    if (errors.length === 0) {
      refreshAfterEdit()
      await new Promise(resolve => setTimeout(resolve, SUCCESS_MS))
      onDone()
      return untilGone()
    }
    change({type: 'keepFailed'})
    throw errors[0]
  }
  const tell = (error: unknown) => {
    analytics.capture('smart capture save failed', countOf(batch))
    tellFailure(quickCreateCopy.createFailed, error, quickCreateCopy.tryAgain)
  }

  return {
    isApproving,
    canApprove: sizeOf(batch) > 0 && !isApproving,
    approveAll: () => {
      if (sizeOf(batch) > 0) void run(() => create().catch(tell))
    },
  }
}
