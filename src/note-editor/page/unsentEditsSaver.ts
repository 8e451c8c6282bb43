import type {Clock} from '@/platform/types'

/** How long a slow confirmation may take before the app is asked to keep the edits. */
const ONLINE_MS = 2000
/** Without a connection there is none: the first pause counts, and somebody who types steadily makes none. */
const PAUSE_MS = 300
const OFFLINE_MS = 800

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
export function createUnsentEditsSaver(needs: UnsentKeeperNeeds, wasKept: boolean) {
  const {clock} = needs
  let isKept = wasKept
  /** Something was typed since then. */
  let hasNews = false
  let timer: unknown
  /** When the first of them was typed. */
  let unkeptSince: number | undefined

  const stop = () => {
    clock.clearTimeout(timer)
    unkeptSince = undefined
  }

  function saveNow() {
    stop()
    if (!needs.isUnconfirmed() || !hasNews) return
    isKept = true
    hasNews = false
    needs.keep()
  }

  function scheduleSave() {
    if (!needs.isUnconfirmed()) return
    clock.clearTimeout(timer)
    unkeptSince ??= clock.now()
    const since = clock.now() - unkeptSince
    const left = needs.isOnline() ? ONLINE_MS - since : Math.min(PAUSE_MS, OFFLINE_MS - since)
    timer = clock.setTimeout(saveNow, left)
  }

  return {
    isKept: () => isKept,
    saveNow,
    scheduleSave,
    markEdited() {
      hasNews = true
      scheduleSave()
    },
    /** Some of it has arrived: only what was typed since has to wait. */
    rescheduleSave() {
      stop()
      scheduleSave()
    },
    forget() {
      stop()
      if (isKept) needs.forget()
      isKept = false
    },
    /** What is kept is no longer the page's affair. */
    detach() {
      stop()
      isKept = false
    },
  }
}
