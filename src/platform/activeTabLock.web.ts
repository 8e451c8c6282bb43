import type {CreateActiveTabLock} from './types'

/** A tab that is awake saves and lets go within a blink. */
const LONGEST_TURN_MS = 1500

/** Whoever does one of these uses the tab. */
const USES = ['focus', 'pointerdown', 'keydown'] as const

export const createActiveTabLock: CreateActiveTabLock = (name, holder) => {
  if (!navigator.locks) {
    holder.onAcquire()
    return {ask() {}, end: () => void holder.onRelease()}
  }
  const others = new BroadcastChannel(name)
  const end = new AbortController()
  let isAsking = false
  /** There is one while this tab has what it wants. */
  let finishTurn: (() => void) | null = null

  async function hold() {
    if (end.signal.aborted) return
    holder.onAcquire()
    await new Promise<void>(resolve => (finishTurn = resolve))
    finishTurn = null
    await holder.onRelease()
  }
  async function ask() {
    if (isAsking || finishTurn || end.signal.aborted) return
    isAsking = true
    others.postMessage('wanted')
    const request = (options: LockOptions) =>
      navigator.locks.request(name, options, () => {
        isAsking = false
        return hold()
      })
    try {
      await request({signal: AbortSignal.any([end.signal, AbortSignal.timeout(LONGEST_TURN_MS)])})
    } catch {
      if (finishTurn) {
        finishTurn = null
        holder.onStolen()
      } else if (!end.signal.aborted) {
        // The tab that has it sleeps. All that it did is stored.
        await request({steal: true}).catch(() => holder.onStolen())
      }
    }
  }
  const askWhenUsed = () => void ask()
  others.onmessage = () => finishTurn?.()
  for (const use of USES) addEventListener(use, askWhenUsed, {capture: true, signal: end.signal})
  // Keys and presses in a frame, such as that of a note, stay there. But it sends messages.
  const askWhenFrameUsed = () => void (document.hasFocus() && ask())
  addEventListener('message', askWhenFrameUsed, {signal: end.signal})
  void ask()
  return {
    ask: askWhenUsed,
    end() {
      end.abort()
      others.close()
      finishTurn?.()
    },
  }
}
