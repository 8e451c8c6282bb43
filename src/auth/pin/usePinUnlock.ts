import {useRef, useState} from 'react'
import {canSubmitEntry, MAX_PIN_LENGTH} from './pinEntry'
import {playPinHaptic} from './playPinHaptic'

/** State of the lock screen: the digits typed, and at most one operation in flight. */
export function usePinUnlock(loading: boolean, onUnlock: (pin: string) => Promise<boolean>) {
  const [state, setState] = useState({entry: '', isRunning: false, attempt: 0})
  // Two digits may be typed before the next render, so changes are applied to the latest state.
  const latest = useRef(state)
  function change(changes: Partial<typeof state>) {
    latest.current = {...latest.current, ...changes}
    setState(latest.current)
  }
  const isBusy = () => loading || latest.current.isRunning

  async function run(work: () => Promise<unknown>) {
    if (isBusy()) return
    change({isRunning: true})
    try {
      await work()
    } finally {
      change({isRunning: false})
    }
  }

  const unlock = () =>
    run(async () => {
      const isUnlocked = await onUnlock(latest.current.entry).catch(() => false)
      playPinHaptic(isUnlocked ? 'success' : 'error')
      if (!isUnlocked) change({entry: '', attempt: latest.current.attempt + 1})
    })

  function setEntry(entry: string) {
    playPinHaptic('key')
    change({entry})
  }

  function pressDigit(digit: string) {
    const {entry} = latest.current
    if (isBusy() || entry.length >= MAX_PIN_LENGTH) return
    setEntry(entry + digit)
    if (entry.length + 1 === MAX_PIN_LENGTH) void unlock()
  }

  function pressDelete() {
    const {entry} = latest.current
    if (!isBusy() && entry !== '') setEntry(entry.slice(0, -1))
  }

  function pressSubmit() {
    if (canSubmitEntry(latest.current.entry)) void unlock()
  }

  const {entry, attempt, isRunning} = state
  return {entry, attempt, busy: loading || isRunning, run, pressDigit, pressDelete, pressSubmit}
}
