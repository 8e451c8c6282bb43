import {useEffect} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {remindersIn} from '@/data/store/coerceRecords'
import type {Reminder} from '@/data/types'
import {afterPaint} from '@/ui/useAfterPaint'
import {useLatestCallback} from '@/ui/useLatestCallback'

interface RemindedRecord {
  id: string
  isVirtual?: boolean
  reminders?: Reminder[] | null
}

/** A record can come without its reminders; they are then read once for each opening. */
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
    // They may also come with the record itself, from a sync.
    if (stored) read(stored)
  }, [stored, opening, read])
  useEffect(() => {
    if (!missingFor) return
    let isWanted = true
    const stop = afterPaint(() => {
      apiFetch(`/${kind}s-reminders/${kind}/${encodeURIComponent(missingFor)}`).then(
        reply => {
          if (isWanted) read(remindersIn(reply))
        },
        // They stay unknown, and saving leaves them alone.
        () => {},
      )
    })
    return () => {
      isWanted = false
      stop()
    }
  }, [kind, missingFor, opening, apiFetch, read])
}
