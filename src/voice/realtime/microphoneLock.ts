import type {Microphone} from '@/platform/types'

/** Only one session of the app listens at a time: what is said to one must not reach the other, too. */
export function createMicrophoneLock({setMode}: Pick<Microphone, 'setMode'>) {
  let listener: object | null = null
  let interruptListener = () => {}
  return {
    /** `interrupt` is called when another one begins to listen. */
    acquire(next: object, interrupt: () => void) {
      const interruptLast = interruptListener
      listener = next
      interruptListener = interrupt
      interruptLast()
    },
    /** The device's sound is as before, unless somebody else listens by now. */
    async release(last: object) {
      if (listener !== last) return
      listener = null
      interruptListener = () => {}
      await setMode('rest').catch(() => {})
    },
  }
}
