import type {Clock} from '@/platform/types'

/** How long edits may be unconfirmed before the app is asked to keep them. */
const ONLINE_MS = 2000
const OFFLINE_MS = 300

interface UnsentKeeperNeeds {
  clock: Clock
  isOnline: () => boolean
  /** The service doesn't have everything yet. */
  isUnconfirmed: () => boolean
  keep: () => void
  /** Nothing is missing any more. */
  forget: () => void
}

/** Has the app keep what would be lost if the page ended now: the whole note, so not with every letter. */
export function createUnsentKeeper(needs: UnsentKeeperNeeds, wasKept: boolean) {
  const {clock} = needs
  let isKept = wasKept
  /** Something was typed since then. */
  let hasNews = false
  let timer: unknown

  const stop = () => {
    clock.clearTimeout(timer)
    timer = undefined
  }

  function keepNow() {
    stop()
    if (!needs.isUnconfirmed() || !hasNews) return
    isKept = true
    hasNews = false
    needs.keep()
  }

  function plan() {
    if (!needs.isUnconfirmed()) return
    const isOnline = needs.isOnline()
    // Online the first letter counts, offline the pause after the last.
    if (!isOnline) stop()
    timer ??= clock.setTimeout(keepNow, isOnline ? ONLINE_MS : OFFLINE_MS)
  }

  return {
    isKept: () => isKept,
    keepNow,
    plan,
    addTyping() {
      hasNews = true
      plan()
    },
    /** Some of it has arrived: only what was typed since has to wait. */
    goOn() {
      stop()
      plan()
    },
    forget() {
      stop()
      if (isKept) needs.forget()
      isKept = false
    },
    /** What is kept is no longer the page's affair. */
    letGo() {
      stop()
      isKept = false
    },
  }
}
