/*
 * Reads one note by ID over the timed fetch and puts it into the store before handing it back.
 */
import {useTimedFetch} from '@/auth/useTimedFetch'
import {useDataSelector} from '@/data/context'
import {recordsOf} from '@/data/model/recordTypes'
import type {Note} from '@/data/types'
import {useLatestCallback} from '@/ui/useLatestCallback'

/** Reads a whole note that this device lacks; it stands among the others afterwards. */
export function useReadNote(): (noteId: string) => Promise<Note> {
  const apiFetch = useTimedFetch()
  const upsertNote = useDataSelector(data => data.upsertNote)
  return useLatestCallback(async (noteId: string) => {
    // Encoding keeps an ID that contains a slash within one path segment.
    const reply = await apiFetch(`/notes/${encodeURIComponent(noteId)}`)
    const [note] = recordsOf<Note>('note', [reply])
    // Thrown before the upsert, so an unusable reply leaves the store unchanged.
    if (!note) throw new Error('The service answered without a note')
    upsertNote(note)
    return note
  })
}
