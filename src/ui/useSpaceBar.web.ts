import {useEffect} from 'react'

const CONTROLS = ['tab', 'radio', 'checkbox', 'switch']
  .map(role => `[role="${role}"]:not(input)`)
  .join()

function press(event: KeyboardEvent) {
  const {target} = event
  if (event.key !== ' ' || !(target instanceof HTMLElement) || !target.matches(CONTROLS)) return
  // Else the page scrolls.
  event.preventDefault()
  if (!event.repeat) target.click()
}

/** The space bar presses only buttons by itself; with this, tabs, switches and choices as well. */
export function useSpaceBar() {
  useEffect(() => {
    document.addEventListener('keydown', press)
    return () => document.removeEventListener('keydown', press)
  }, [])
}
