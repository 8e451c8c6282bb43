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
import {getLatestNormalEventLinkedNote, createEventNote} from './eventNotes'

/**
 * Returns a function that opens an event's latest note in the notes tab, or creates one. Presses
 * are ignored while the note is opening. Errors are shown as an alert.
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
    // Read the store directly: an earlier press may have added the note since the last render.
    const storedNote = getLatestNormalEventLinkedNote(store?.get().notes ?? [], event.id)
    if (storedNote) return storedNote
    const remoteNote = isAuthenticated ? await readFromService(event.id) : null
    if (remoteNote) upsertNote(remoteNote)
    return remoteNote ?? createNote(createEventNote(event))
  }

  return useLatestCallback(async event => {
    const openIds = openingIds.current
    if (isPlaceholderEvent(event) || openIds.has(event.id)) return
    openIds.add(event.id)
    try {
      const {id, occurrenceAt} = event
      // A note can only refer to a stored event. The service stores an occurrence when it is first updated, so
      // send an empty update.
      const storedEvent = event.isVirtual
        ? await updateEvent({id, seriesId: getEventSeriesId(event), occurrenceAt})
        : event
      const note = await findOrCreateNote(storedEvent)
      router.push(`/notes?openNoteId=${encodeURIComponent(note.id)}`)
    } catch (error) {
      showErrorAlert(failureTitle, error, calendarScreenCopy.tryAgain)
    } finally {
      openIds.delete(event.id)
    }
  })
}
