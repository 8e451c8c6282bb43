import {useRef, useState} from 'react'

type Subject = string | number

/**
 * Never resolves. Await it at the end of an action that closes its view, so that a late tap can't start the
 * action again.
 */
export const waitForUnmount = () => new Promise<never>(() => {})

/**
 * Runs one action at a time: while it runs, further presses are ignored. `isBusy` is state for the spinner;
 * a ref blocks the second tap of a double tap before the next render. If a view switches between records,
 * pass the record's ID as `subject`, so that each has its own action.
 */
export function useSingleFlight(subject: Subject = '') {
  const [busyWith, setBusyWith] = useState<Subject | null>(null)
  const runningFor = useRef<Subject | null>(null)

  /** Settles with the action, or resolves at once if another one is running. */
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
    /** Returns whether no action is running. Also correct between a press and the next render. */
    isFree: () => runningFor.current !== subject,
    run,
  }
}
