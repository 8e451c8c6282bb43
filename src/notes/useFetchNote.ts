/*
 * Requests one note by ID, turns the reply into a record and stores it before resolving with it.
 */
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {useDataSelector} from '@/data/context'
import {coerceRecords} from '@/data/store/coerceRecords'
import type {Note} from '@/data/types'
import {useLatestCallback} from '@/ui/useLatestCallback'

/** Fetches a note that this device lacks and adds it to the store. */
export function useFetchNote(): (noteId: string) => Promise<Note> {
  const apiFetch = useApiFetchWithTimeout()
  const upsertNote = useDataSelector(data => data.upsertNote)
  return useLatestCallback(async (noteId: string) => {
    const reply = await apiFetch(`/notes/${encodeURIComponent(noteId)}`)
    // The single reply is wrapped in a list and the first result taken; no result rejects before
    // the store is touched.
    const [note] = coerceRecords<Note>('note', [reply])
    if (!note) throw new Error('The service answered without a note')
    upsertNote(note)
    return note
  })
}
