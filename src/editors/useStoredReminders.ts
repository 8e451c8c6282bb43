import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {coerceReminders} from '@/data/store/coerceRecords'
import type {Reminder} from '@/data/types'
import {afterPaint} from '@/ui/useAfterPaint'
import {useLatestCallback} from '@/ui/useLatestCallback'

interface RemindedRecord {
  id: string
  isVirtual?: boolean
  reminders?: Reminder[] | null
}

/** Loads the reminders of a record that doesn't contain them, once whenever the editor opens. */
export function useStoredReminders(
  kind: 'task' | 'event',
  record: RemindedRecord | null,
  opening: number,
  onRead: (reminders: Reminder[]) => void,
) {
  const {apiFetch} = useAuth()
  const stored = record?.reminders
  const missingFor = record && !record.isVirtual && !stored ? record.id : null
  const read = useLatestCallback(onRead)
  useEffect(() => {
    // A sync can also deliver them with the record.
    if (stored) read(stored)
  }, [stored, opening, read])
  useEffect(() => {
    if (!missingFor) return
    let isWanted = true
    const stop = afterPaint(() => {
      apiFetch(`/${kind}s-reminders/${kind}/${encodeURIComponent(missingFor)}`).then(
        reply => {
          if (isWanted) read(coerceReminders(reply))
        },
        // After a failed request the stored reminders stay unknown, so saving doesn't send any.
        () => {},
      )
    })
    return () => {
      isWanted = false
      stop()
    }
  }, [kind, missingFor, opening, apiFetch, read])
}
