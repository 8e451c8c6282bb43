import {use, useEffect, useRef, useState} from 'react'
import {DataContext, findRecord} from '@/data/context'
import {getEventIdentity, getTaskIdentity} from '@/data/recurrence/rules'
import type {CalendarEvent, Task} from '@/data/types'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {askToDiscard} from './askToDiscard'
import {runWithErrorAlert} from './runWithErrorAlert'
import {useUnsavedChangesGuard} from './useUnsavedChangesGuard'

interface EditorWorkNeeds {
  visible: boolean
  /** Changes when the form is filled again. */
  opening: number
  hasChanges: () => boolean
  /** Whether dictated words are still being recognized. */
  hasPendingSpeech: () => boolean
  markSaved: () => void
  onClose: () => void
}

/** Saves, deletes and closes, one at a time, and asks before changes are discarded. */
export function useEditorActions({
  visible,
  opening,
  hasChanges,
  hasPendingSpeech,
  markSaved,
  onClose,
}: EditorWorkNeeds) {
  const isUnsaved = () => hasChanges() || hasPendingSpeech()
  useUnsavedChangesGuard(() => visible && isUnsaved())
  // A late reply must not close a form that was opened since.
  const latestOpening = useRef(opening)
  useEffect(() => {
    latestOpening.current = opening
  }, [opening])
  const closeIfStillOpen = (then?: () => void) => {
    if (latestOpening.current !== opening) return
    onClose()
    then?.()
  }

  const {isBusy, isFree, run: runAlone} = useSingleFlight(opening)
  const [work, setWork] = useState<'save' | 'delete'>('save')
  const isSaving = isBusy && work === 'save'
  /**
   * Resolves with whether the action succeeded; failures are shown in an alert. Ignored while another
   * action runs.
   */
  async function run(next: 'save' | 'delete', action: () => Promise<unknown>): Promise<boolean> {
    let isDone = false
    await runAlone(async () => {
      setWork(next)
      isDone = await runWithErrorAlert(action, `${next}Failed`)
      if (isDone && next === 'save' && latestOpening.current === opening) markSaved()
    })
    return isDone
  }

  const store = use(DataContext)
  /**
   * Returns the record as it is now, or undefined if it was deleted. The first change of a generated occurrence, also
   * by somebody else, gives it another ID.
   */
  function findStored<Record extends Task | CalendarEvent>(
    kind: 'task' | 'event',
    saved: Record,
  ): Record | undefined {
    if (!store) return undefined
    const data = store.get()
    const getIdentity = (kind === 'task' ? getTaskIdentity : getEventIdentity) as (
      record: Task | CalendarEvent,
    ) => string
    const records: readonly (Task | CalendarEvent)[] = kind === 'task' ? data.tasks : data.events
    const identity = getIdentity(saved)
    return (findRecord(data, kind, saved.id) ??
      records.find(one => getIdentity(one) === identity)) as Record | undefined
  }

  /** Deletes the record with the callback of the parent and closes the editor once the record is gone. */
  const remove = (kind: 'task' | 'event', saved: Task | CalendarEvent, onDelete: () => unknown) =>
    void run('delete', async () => {
      // Let the delete button show its spinner before the record is deleted.
      await Promise.resolve()
      await onDelete()
      // The user may have cancelled the question which occurrences to delete.
      if (!findStored(kind, saved)) closeIfStillOpen()
    })

  /** Closes the editor. With unsaved changes it asks first. */
  const leave = (then?: () => void) => {
    // Keep the form open while saving, because the user needs it if saving fails.
    if (isSaving) return
    if (!isUnsaved()) return closeIfStillOpen(then)
    askToDiscard(() => closeIfStillOpen(then))
  }

  return {
    /** Returns the record's current version, because others may have changed it while the form was open. */
    findCurrent: <Record extends Task | CalendarEvent>(kind: 'task' | 'event', saved: Record) =>
      findStored(kind, saved) ?? saved,
    isSaving,
    isDeleting: isBusy && !isSaving,
    /** Returns whether an action can start. False during the exit animation, when buttons can still be pressed. */
    isFree: () => visible && isFree(),
    run,
    remove,
    closeIfStillOpen,
    leave,
  }
}
