import {useEffect, useRef, useState} from 'react'
import {askToDiscard} from './askToDiscard'
import {attempt} from './attempt'
import {useUnsavedWork} from './useUnsavedWork'

interface EditorWorkNeeds {
  visible: boolean
  /** Another number is another form. */
  opening: number
  hasChanges: () => boolean
  markSaved: () => void
  onClose: () => void
}

/** Saving, deleting and leaving, one at a time, with nothing lost on the way. */
export function useEditorWork({visible, opening, hasChanges, markSaved, onClose}: EditorWorkNeeds) {
  useUnsavedWork(() => visible && hasChanges())
  // What finishes late must not close a form that was opened meanwhile.
  const latestOpening = useRef(opening)
  useEffect(() => {
    latestOpening.current = opening
  }, [opening])
  const closeThis = (then?: () => void) => {
    if (latestOpening.current !== opening) return
    onClose()
    then?.()
  }

  // The state draws the spinner; the ref stops the second of two quick taps.
  const [work, setWork] = useState<{kind: 'save' | 'delete'; opening: number} | null>(null)
  const workingOn = useRef<number | null>(null)
  const working = work?.opening === opening ? work.kind : null
  /** Whether it was done; a failure has been told. Nothing is begun beside other work. */
  async function run(kind: 'save' | 'delete', action: () => Promise<unknown>): Promise<boolean> {
    workingOn.current = opening
    setWork({kind, opening})
    const isDone = await attempt(action, `${kind}Failed`)
    if (isDone && kind === 'save' && latestOpening.current === opening) markSaved()
    if (workingOn.current === opening) workingOn.current = null
    setWork(now => (now?.opening === opening ? null : now))
    return isDone
  }

  /** Closes the editor, unless the user would rather keep what that takes away. */
  const leave = (then?: () => void) => {
    // Should saving fail, the text has to be there still.
    if (working === 'save') return
    if (!hasChanges()) return closeThis(then)
    askToDiscard(() => closeThis(then))
  }

  return {
    isSaving: working === 'save',
    isDeleting: working === 'delete',
    /** While the sheet leaves the screen, its buttons can still be hit. */
    isFree: () => visible && workingOn.current !== opening,
    run,
    closeThis,
    leave,
  }
}
