import {useRef, useState} from 'react'

type Subject = string | number

/** Ends work that takes its view away: until that has gone, a late tap would begin it again. */
export const waitForUnmount = () => new Promise<never>(() => {})

/**
 * Work that a press begins, one at a time: while it runs, another press does nothing. The state draws
 * the spinner; the ref stops the second of two quick taps. Where a view goes on to something else
 * meanwhile, each subject has work of its own.
 */
export function useSingleFlight(subject: Subject = '') {
  const [busyWith, setBusyWith] = useState<Subject | null>(null)
  const runningFor = useRef<Subject | null>(null)

  /** Settles as the work does, or at once when it wasn't begun. */
  async function run(work: () => Promise<unknown>): Promise<void> {
    if (runningFor.current === subject) return
    runningFor.current = subject
    setBusyWith(subject)
    await work().finally(() => {
      if (runningFor.current === subject) runningFor.current = null
      setBusyWith(now => (now === subject ? null : now))
    })
  }

  return {
    isBusy: busyWith === subject,
    /** Also right between a press and the next drawing. */
    isFree: () => runningFor.current !== subject,
    run,
  }
}
