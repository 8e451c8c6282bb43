import type {Clock} from '@/platform/types'

/** While online, edits are saved on the device only if the service hasn't confirmed them after this time. */
const ONLINE_MS = 2000
/**
 * While offline, edits of a small document are saved at once, because the browser may close the page before a later
 * message reaches the app. Edits of a large one are saved at the first pause, or after `OFFLINE_MS` if the user types
 * without one.
 */
const PAUSE_MS = 300
const OFFLINE_MS = 800

interface UnsentEditsSaverOptions {
  clock: Clock
  isOnline: () => boolean
  /** Whether the document is small enough to be stored after every letter. */
  isSmall: () => boolean
  /** Whether the service hasn't confirmed all edits yet. */
  isUnconfirmed: () => boolean
  keep: () => void
  /** Called when all edits are confirmed. */
  forget: () => void
}

/** Saves unsent edits on the device. The app then stores the whole document, so most saves are debounced. */
export function createUnsentEditsSaver(options: UnsentEditsSaverOptions, wasSaved: boolean) {
  const {clock} = options
  let isSaved = wasSaved
  /** Whether the user has typed since the last save. */
  let hasNewEdits = false
  let timer: unknown
  /** Time of the first edit that isn't saved on the device. */
  let unsavedSince: number | undefined

  const stop = () => {
    clock.clearTimeout(timer)
    unsavedSince = undefined
  }

  function saveNow() {
    stop()
    if (!options.isUnconfirmed() || !hasNewEdits) return
    isSaved = true
    hasNewEdits = false
    options.keep()
  }

  function scheduleSave() {
    if (!options.isUnconfirmed()) return
    if (!options.isOnline() && options.isSmall()) return saveNow()
    clock.clearTimeout(timer)
    unsavedSince ??= clock.now()
    const elapsed = clock.now() - unsavedSince
    const delay = options.isOnline()
      ? ONLINE_MS - elapsed
      : Math.min(PAUSE_MS, OFFLINE_MS - elapsed)
    timer = clock.setTimeout(saveNow, delay)
  }

  return {
    isSaved: () => isSaved,
    saveNow,
    scheduleSave,
    markEdited() {
      hasNewEdits = true
      scheduleSave()
    },
    /** Restarts the delay after a part of the edits was confirmed. */
    rescheduleSave() {
      stop()
      scheduleSave()
    },
    forget() {
      stop()
      if (isSaved) options.forget()
      isSaved = false
    },
    /** Called when the app has taken over the saved edits. This editor page no longer removes them. */
    detach() {
      stop()
      isSaved = false
    },
  }
}
