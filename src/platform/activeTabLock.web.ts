import type {CreateActiveTabLock} from './types'

/**
 * A tab that is awake saves and releases the lock faster than this. After the timeout, the lock is stolen.
 */
const RELEASE_TIMEOUT_MS = 1500

/** Events that show that the user is using this tab. */
const ACTIVITY_EVENTS = ['focus', 'pointerdown', 'keydown'] as const

export const createActiveTabLock: CreateActiveTabLock = (name, holder) => {
  if (!navigator.locks) {
    holder.onAcquire()
    return {ask() {}, end: () => void holder.onRelease()}
  }
  const channel = new BroadcastChannel(name)
  const ended = new AbortController()
  let isRequesting = false
  /** Releases the lock; null while this tab doesn't hold it. */
  let release: (() => void) | null = null

  async function hold() {
    if (ended.signal.aborted) return
    holder.onAcquire()
    await new Promise<void>(resolve => (release = resolve))
    release = null
    await holder.onRelease()
  }
  async function ask() {
    if (isRequesting || release || ended.signal.aborted) return
    isRequesting = true
    channel.postMessage('wanted')
    const request = (options: LockOptions) =>
      navigator.locks.request(name, options, () => {
        isRequesting = false
        return hold()
      })
    try {
      await request({
        signal: AbortSignal.any([ended.signal, AbortSignal.timeout(RELEASE_TIMEOUT_MS)]),
      })
    } catch {
      if (release) {
        release = null
        holder.onStolen()
      } else if (!ended.signal.aborted) {
        // The tab that holds the lock is suspended. It has already saved its changes.
        await request({steal: true}).catch(() => holder.onStolen())
      }
    }
  }
  const askWhenUsed = () => void ask()
  channel.onmessage = () => release?.()
  for (const event of ACTIVITY_EVENTS)
    addEventListener(event, askWhenUsed, {capture: true, signal: ended.signal})
  // The page gets no key or pointer events from an iframe, such as the note editor's, but its messages show
  // that it is in use.
  const askWhenFrameUsed = () => void (document.hasFocus() && ask())
  addEventListener('message', askWhenFrameUsed, {signal: ended.signal})
  void ask()
  return {
    ask: askWhenUsed,
    end() {
      ended.abort()
      channel.close()
      release?.()
    },
  }
}
