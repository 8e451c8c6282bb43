import {useEffect, useRef} from 'react'
import {firstValue} from '@/platform/routeParameter'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useDataSelector} from './context'
import {isNotFoundError} from './outbox/send'

interface OpenedRecord<Item> {
  /** As the address has it: what a notification or another screen leads to. */
  id: string | string[] | undefined
  records: readonly Item[]
  /** Reads one that the device lacks; it stands among the records afterwards. */
  read: (id: string) => Promise<unknown>
  /** Opens it and takes its id out of the address. */
  open: (record: Item) => void
}

/** Opens the record that the address names, as often as it names one. */
export function useOpenedRecord<Item extends {id: string}>({
  id: parameter,
  records,
  read,
  open: onOpen,
}: OpenedRecord<Item>) {
  const id = firstValue(parameter)
  const isLoading = useDataSelector(data => data.isLoading)
  const open = useLatestCallback(onOpen)
  const openedId = useRef<string>(undefined)
  const readId = useRef<string>(undefined)
  useEffect(() => {
    // What was just taken out of the address can still be read for a moment, so it counts until it has gone.
    if (id === openedId.current) return
    openedId.current = undefined
    if (!id || isLoading) return
    const record = records.find(one => one.id === id)
    if (record) {
      openedId.current = id
      open(record)
    } else if (id !== readId.current) {
      readId.current = id
      // One that can't be read now is asked for again when the records change; one that is gone isn't.
      read(id).catch((error: unknown) => {
        if (!isNotFoundError(error)) readId.current = undefined
      })
    }
  }, [id, records, isLoading, read, open])
}
