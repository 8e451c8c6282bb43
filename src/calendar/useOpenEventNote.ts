import {useRouter} from 'expo-router'
import {use, useRef} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useApiFetchWithTimeout} from '@/auth/useApiFetchWithTimeout'
import {isPlaceholderEvent} from '@/data/calendar/items'
import {DataContext, useDataSelector} from '@/data/context'
import {coerceRecords} from '@/data/store/coerceRecords'
import {getEventSeriesId} from '@/data/recurrence/rules'
import type {CalendarEvent, Note} from '@/data/types'
import {useSaveWithTutorialAction} from '@/onboarding/useCompleteTutorialAction'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {calendarScreenCopy} from './copy'
import {getLatestNormalEventLinkedNote, newEventNote} from './eventNotes'

/**
 * Opens the note of an event in the notes tab: the newest one, else a new one. Two presses on one event
 * make one note. Never fails, but says so.
 */
export function useOpenEventNote(
  failureTitle: string = calendarScreenCopy.noteCreateFailed,
): (event: CalendarEvent) => Promise<void> {
  const router = useRouter()
  const {isAuthenticated} = useAuth()
  const apiFetch = useApiFetchWithTimeout()
  const store = use(DataContext)
  const createNote = useSaveWithTutorialAction(
    'note',
    useDataSelector(data => data.createNote),
  )
  const upsertNote = useDataSelector(data => data.upsertNote)
  const updateEvent = useDataSelector(data => data.updateEvent)
  const openingIds = useRef(new Set<string>())

  const readFromService = async (eventId: string) => {
    try {
      const notes = coerceRecords<Note>('note', await apiFetch('/notes'))
      return getLatestNormalEventLinkedNote(notes, eventId)
    } catch {
      return null
    }
  }

  const findOrCreateNote = async (event: CalendarEvent) => {
    // Read from the store itself: an earlier press may have added the note since the last redraw.
    const held = getLatestNormalEventLinkedNote(store?.get().notes ?? [], event.id)
    if (held) return held
    const found = isAuthenticated ? await readFromService(event.id) : null
    if (found) upsertNote(found)
    return found ?? createNote(newEventNote(event))
  }

  return useLatestCallback(async event => {
    const opening = openingIds.current
    if (isPlaceholderEvent(event) || opening.has(event.id)) return
    opening.add(event.id)
    try {
      const {id, occurrenceAt} = event
      // A note needs a record to belong to, and a generated occurrence has none yet.
      const stored = event.isVirtual
        ? await updateEvent({id, seriesId: getEventSeriesId(event), occurrenceAt})
        : event
      const note = await findOrCreateNote(stored)
      router.push(`/notes?openNoteId=${encodeURIComponent(note.id)}`)
    } catch (error) {
      showErrorAlert(failureTitle, error, calendarScreenCopy.tryAgain)
    } finally {
      opening.delete(event.id)
    }
  })
}
