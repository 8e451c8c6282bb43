import {use, useEffect, useRef, useState} from 'react'
import {DataContext, findRecord} from '@/data/context'
import type {CalendarEvent, Task} from '@/data/types'
import {useSingleFlight} from '@/ui/useSingleFlight'
import {askToDiscard} from './askToDiscard'
import {runWithErrorAlert} from './runWithErrorAlert'
import {useUnsavedChangesGuard} from './useUnsavedChangesGuard'

interface EditorWorkNeeds {
  visible: boolean
  /** Another number is another form. */
  opening: number
  hasChanges: () => boolean
  /** Whether somebody has spoken to the form, which changes it only later. */
  hasPendingSpeech: () => boolean
  markSaved: () => void
  onClose: () => void
}

/** Saving, deleting and leaving, one at a time, with nothing lost on the way. */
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
  // What finishes late must not close a form that was opened meanwhile.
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
  /** Whether it was done; a failure has been told. Nothing is begun beside other work. */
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
  /** Has the host delete the record, and closes the editor once that has gone. */
  const remove = (kind: 'task' | 'event', id: string, onDelete: () => unknown) =>
    void run('delete', async () => {
      // The button turns before the host begins.
      await Promise.resolve()
      await onDelete()
      // Asked which occurrences to delete, the user may have said none.
      if (!store || !findRecord(store.get(), kind, id)) closeIfStillOpen()
    })

  /** Closes the editor, unless the user would rather keep what that takes away. */
  const leave = (then?: () => void) => {
    // Should saving fail, the text has to be there still.
    if (isSaving) return
    if (!isUnsaved()) return closeIfStillOpen(then)
    askToDiscard(() => closeIfStillOpen(then))
  }

  return {
    /** The saved record as it is now, which somebody may have changed while the form was open. */
    findCurrent: <Record extends Task | CalendarEvent>(kind: 'task' | 'event', saved: Record) =>
      ((store && findRecord(store.get(), kind, saved.id)) ?? saved) as Record,
    isSaving,
    isDeleting: isBusy && !isSaving,
    /** While the sheet leaves the screen, its buttons can still be hit. */
    isFree: () => visible && isFree(),
    run,
    remove,
    closeIfStillOpen,
    leave,
  }
}
