import {useEffect, useRef} from 'react'
import {showAlert} from '@/platform/alerts'
import {firstRouteParam} from '@/platform/routeParameter'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useDataSelector} from './context'
import {dataCopy} from './copy'
import {isForbidden, isNotFoundError} from './flush/send'

/** Tells whoever followed a link when its record is gone; false when it may only be out of reach. */
export function showAlertIfUnavailable(error: unknown): boolean {
  const isGone = isNotFoundError(error) || isForbidden(error)
  if (isGone) showAlert(dataCopy.errors.notOpened, dataCopy.errors.recordGone)
  return isGone
}

interface OpenedRecord<Item> {
  /** As the address has it: what a notification or another screen leads to. */
  id: string | string[] | undefined
  records: readonly Item[]
  /** Reads one that the device lacks; it stands among the records afterwards. */
  read: (id: string) => Promise<unknown>
  open: (record: Item) => void
  /** Takes the id out of the address. */
  clear: () => void
}

/** Opens the record that the address names, as often as it names one. */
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
  const readId = useRef<string>(undefined)
  const doneId = useRef<string>(undefined)
  const finish = useLatestCallback((finishedId: string) => {
    // The address may lead somewhere else by now.
    if (finishedId !== id) return
    doneId.current = finishedId
    clear()
  })
  useEffect(() => {
    // What was just taken out of the address can still be read for a moment, so it counts until it has gone.
    if (id === doneId.current) return
    doneId.current = undefined
    if (!id || isLoading) return
    const record = records.find(one => one.id === id)
    if (record) {
      open(record)
      finish(id)
    } else if (id !== readId.current) {
      readId.current = id
      read(id).catch((error: unknown) => {
        // What can't be read now is asked for again when the records change.
        readId.current = undefined
        if (showAlertIfUnavailable(error)) finish(id)
      })
    }
  }, [id, records, isLoading, read, open, finish])
}
