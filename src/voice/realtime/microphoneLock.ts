import type {Microphone} from '@/platform/types'

/**
 * Ensures that only one session uses the microphone, so that speech for one isn't processed by
 * another.
 */
export function createMicrophoneLock({setMode}: Pick<Microphone, 'setMode'>) {
  let listener: object | null = null
  let interruptListener = () => {}
  return {
    /** `interrupt` is called when another session acquires the microphone. */
    acquire(next: object, interrupt: () => void) {
      const interruptLast = interruptListener
      listener = next
      interruptListener = interrupt
      interruptLast()
    },
    /** Restores the device's audio mode, unless another session has acquired the microphone. */
    async release(last: object) {
      if (listener !== last) return
      listener = null
      interruptListener = () => {}
      await setMode('rest').catch(() => {})
    },
  }
}
