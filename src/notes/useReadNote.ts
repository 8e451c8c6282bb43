import {isRecord} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note} from '@/data/types'
import {useLatestCallback} from '@/ui/useLatestCallback'

const isNote = (value: unknown): value is Note => isRecord(value) && typeof value.id === 'string'

/** Reads a whole note that this device lacks; it stands among the others afterwards. */
export function useReadNote(): (noteId: string) => Promise<Note> {
  const {apiFetch} = useAuth()
  const upsertNote = useDataSelector(data => data.upsertNote)
  return useLatestCallback(async (noteId: string) => {
    const note = await apiFetch(`/notes/${encodeURIComponent(noteId)}`)
    if (!isNote(note)) throw new Error('The service answered without a note')
    upsertNote(note)
    return note
  })
}
