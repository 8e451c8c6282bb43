/** The sheet package's modal, as far as opening and closing go. */
interface SheetModal {
  present: () => void
  dismiss: () => void
}

export interface SheetPresenterEvents {
  modal: () => SheetModal | null
  /** Runs the callback on the next frame, unless the returned function is called first. */
  nextFrame: (callback: () => void) => () => void
  /** The user closed a sheet that its owner still wants. */
  onClose: () => void
  /** The sheet has gone, whoever closed it. */
  onDismissed: () => void
  /** Whether a sheet that got closed all the same has to come back. */
  isLocked: () => boolean
}

/**
 * Turns the owner's "visible" into calls of a modal that takes its time: it must not be dismissed
 * before it has begun to move, nor presented before it has gone.
 */
export function createSheetPresenter(events: SheetPresenterEvents) {
  let wanted = false
  let state: 'closed' | 'opening' | 'open' | 'hiding' = 'closed'
  let cancelFrame: (() => void) | undefined
  /** The user has closed the sheet while it couldn't leave yet. */
  let isClosePending = false

  function presentOnNextFrame() {
    cancelFrame?.()
    cancelFrame = events.nextFrame(() => {
      cancelFrame = undefined
      const modal = events.modal()
      if (!wanted || state !== 'closed' || !modal) return
      state = 'opening'
      modal.present()
    })
  }

  function hide() {
    state = 'hiding'
    events.modal()?.dismiss()
  }

  function setVisible(visible: boolean) {
    wanted = visible
    isClosePending = false
    if (visible) {
      if (state === 'closed') presentOnNextFrame()
      return
    }
    cancelFrame?.()
    cancelFrame = undefined
    if (state === 'open') hide()
  }

  /** The modal has begun to move. */
  function handleAnimationStart() {
    if (state !== 'opening') return
    state = 'open'
    if (!wanted) hide()
    else if (isClosePending) closeByUser()
  }

  /** Closes on the user's behalf. */
  function closeByUser() {
    isClosePending = state !== 'open'
    if (!isClosePending) events.modal()?.dismiss()
  }

  /** The modal has gone. */
  function dismissed() {
    if (state === 'closed') return
    const comesBack = (state === 'hiding' && !isClosePending) || events.isLocked()
    state = 'closed'
    isClosePending = false
    if (wanted && !comesBack) events.onClose()
    events.onDismissed()
    if (wanted && comesBack) presentOnNextFrame()
  }

  /** The owner has gone and wants to hear nothing more. */
  function forget() {
    wanted = false
    cancelFrame?.()
    cancelFrame = undefined
    state = 'closed'
  }

  return {setVisible, handleAnimationStart, closeByUser, dismissed, forget}
}
