import type {Dispatch} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useDataSelector} from '@/data/context'
import {analytics} from '@/platform/analytics/analytics'
import {waitForUnmount, useSingleFlight} from '@/ui/useSingleFlight'
import {
  getDraftCountProperties,
  createSelectedDrafts,
  getSelectedDrafts,
  countSelectedDrafts,
} from './createSelectedDrafts'
import {quickCreateCopy} from './copy'
import type {DetectedDrafts, DraftsAction} from './detectedDrafts'

/** How long the drafts are shown as created before the sheet closes. */
const SUCCESS_MS = 700

interface CreateSelectedDraftsOptions {
  drafts: DetectedDrafts
  change: Dispatch<DraftsAction>
  /** Called before the drafts are created. */
  onBegin: () => void
  onSaved: (count: number) => void
  /** Called after all drafts were created. */
  onDone: () => void
}

/** Creates the selected drafts. Failed ones stay in the list, so the user can retry. */
export function useCreateSelectedDrafts({
  drafts,
  change,
  onBegin,
  onSaved,
  onDone,
}: CreateSelectedDraftsOptions) {
  const createTask = useDataSelector(data => data.createTask)
  const createEvent = useDataSelector(data => data.createEvent)
  const createNote = useDataSelector(data => data.createNote)
  const refreshAfterEdit = useDataSelector(data => data.refreshAfterEdit)
  const {isBusy: isCreating, run} = useSingleFlight()
  const batch = getSelectedDrafts(drafts)

  async function create() {
    const counts = getDraftCountProperties(batch)
    analytics.capture('smart capture confirmed', counts)
    onBegin()
    change({type: 'begin', keys: Object.values(batch).flatMap(list => list.map(({key}) => key))})
    const errors = await createSelectedDrafts(
      batch,
      {createTask, createEvent, createNote},
      (key, status) => change({type: 'status', key, status}),
    )
    const created = countSelectedDrafts(batch) - errors.length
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
      return waitForUnmount()
    }
    change({type: 'keepFailed'})
    throw errors[0]
  }
  const showError = (error: unknown) => {
    analytics.capture('smart capture save failed', getDraftCountProperties(batch))
    showErrorAlert(quickCreateCopy.createFailed, error, quickCreateCopy.tryAgain)
  }

  return {
    isCreating,
    canApprove: countSelectedDrafts(batch) > 0 && !isCreating,
    approveAll: () => {
      if (countSelectedDrafts(batch) > 0) void run(() => create().catch(showError))
    },
  }
}
