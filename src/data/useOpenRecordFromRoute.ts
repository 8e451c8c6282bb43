import {useEffect, useRef} from 'react'
import {showAlert} from '@/platform/alerts'
import {firstRouteParam} from '@/platform/routeParameter'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useDataSelector} from './context'
import {dataCopy} from './copy'
import {isForbidden, isNotFoundError} from './flush/send'

/**
 * Shows an alert if the linked record no longer exists or is no longer shared. Returns false for other
 * errors, such as no connection.
 */
export function showAlertIfUnavailable(error: unknown): boolean {
  const isGone = isNotFoundError(error) || isForbidden(error)
  if (isGone) showAlert(dataCopy.errors.notOpened, dataCopy.errors.recordGone)
  return isGone
}

interface OpenedRecord<Item> {
  /** The route parameter, set by a notification or another screen. */
  id: string | string[] | undefined
  records: readonly Item[]
  /** Fetches a record that isn't in `records` and adds it. */
  read: (id: string) => Promise<unknown>
  open: (record: Item) => void
  /** Removes the ID from the URL. */
  clear: () => void
}

/** Opens the record whose ID is in the URL, each time one is set. */
export function useOpenRecordFromRoute<Item extends {id: string}>({
  id: parameter,
  records,
  read,
  open: onOpen,
  clear,
}: OpenedRecord<Item>) {
  const id = firstRouteParam(parameter)
  const isLoading = useDataSelector(data => data.isLoading)
  const open = useLatestCallback(onOpen)
  const requestedId = useRef<string>(undefined)
  const openedId = useRef<string>(undefined)
  const finish = useLatestCallback((finishedId: string) => {
    // The URL may have changed meanwhile.
    if (finishedId !== id) return
    openedId.current = finishedId
    clear()
  })
  useEffect(() => {
    // The router can still return the removed ID for a moment, so it is ignored until it has changed.
    if (id === openedId.current) return
    openedId.current = undefined
    if (!id || isLoading) return
    const record = records.find(one => one.id === id)
    if (record) {
      open(record)
      finish(id)
    } else if (id !== requestedId.current) {
      requestedId.current = id
      read(id).catch((error: unknown) => {
        // Retries when the records change.
        requestedId.current = undefined
        if (showAlertIfUnavailable(error)) finish(id)
      })
    }
  }, [id, records, isLoading, read, open, finish])
}
