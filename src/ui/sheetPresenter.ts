/** The methods of `BottomSheetModal` that are used here. */
interface SheetModal {
  present: () => void
  dismiss: () => void
}

export interface SheetPresenterEvents {
  modal: () => SheetModal | null
  /** Runs the callback on the next frame, unless the returned function is called first. */
  nextFrame: (callback: () => void) => () => void
  /** Called when the user has closed the sheet while `visible` is still true. */
  onClose: () => void
  /** Called after the sheet has closed, whatever closed it. */
  onDismissed: () => void
  /** Returns whether the sheet must reopen if it is dismissed. */
  isLocked: () => boolean
}

/**
 * Controls a bottom sheet through `visible`. The package's modal can't be presented before it has closed, nor
 * dismissed before its opening animation has ended: it ignores a dismissal until the sheet has begun to move.
 */
export function createSheetPresenter(events: SheetPresenterEvents) {
  let isVisible = false
  let state: 'closed' | 'opening' | 'open' | 'hiding' = 'closed'
  let cancelFrame: (() => void) | undefined
  /** The user closed the sheet before it could be dismissed. */
  let isClosePending = false

  function presentOnNextFrame() {
    cancelFrame?.()
    cancelFrame = events.nextFrame(() => {
      cancelFrame = undefined
      const modal = events.modal()
      if (!isVisible || state !== 'closed' || !modal) return
      state = 'opening'
      modal.present()
    })
  }

  function hide() {
    state = 'hiding'
    events.modal()?.dismiss()
  }

  function setVisible(visible: boolean) {
    isVisible = visible
    isClosePending = false
    if (visible) {
      if (state === 'closed') presentOnNextFrame()
      return
    }
    cancelFrame?.()
    cancelFrame = undefined
    if (state === 'open') hide()
  }

  /** Called when the modal has reached a new position. */
  function handlePositionChange() {
    if (state !== 'opening') return
    state = 'open'
    if (!isVisible) hide()
    else if (isClosePending) closeByUser()
  }

  /** Closes the sheet as if the user had done it. */
  function closeByUser() {
    isClosePending = state !== 'open'
    if (!isClosePending) events.modal()?.dismiss()
  }

  /** Called when the modal has closed. */
  function dismissed() {
    if (state === 'closed') return
    const reopens = (state === 'hiding' && !isClosePending) || events.isLocked()
    state = 'closed'
    isClosePending = false
    if (isVisible && !reopens) events.onClose()
    events.onDismissed()
    if (isVisible && reopens) presentOnNextFrame()
  }

  /** Called on unmount. No callbacks are called after that. */
  function dispose() {
    isVisible = false
    cancelFrame?.()
    cancelFrame = undefined
    state = 'closed'
  }

  return {setVisible, handlePositionChange, closeByUser, dismissed, dispose}
}
