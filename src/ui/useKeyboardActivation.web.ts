import {useEffect} from 'react'

const CHOICES = ['tab', 'radio', 'checkbox', 'switch']
  .map(role => `[role="${role}"]:not(input)`)
  .join()

/** Which controls a key presses that the browser's components leave without it. */
const PRESSED_BY: Readonly<Record<string, string>> = {
  ' ': CHOICES,
  // Within a sentence.
  Enter: 'span[role="link"]:not([href])',
}

const STEPS: Readonly<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
}

/** The one beside it in its row of tabs or choices, and from the last on to the first. */
function findNeighbour(control: HTMLElement, step: 1 | -1) {
  const row = control.closest('[role="tablist"], [role="radiogroup"]')
  const controls = [
    ...(row?.querySelectorAll<HTMLElement>(`[role="${control.role}"]`) ?? []),
  ].filter(({tabIndex}) => tabIndex >= 0)
  return controls.at((controls.indexOf(control) + step) % controls.length)
}

function press(event: KeyboardEvent) {
  const {key, target} = event
  if (event.defaultPrevented || !(target instanceof HTMLElement)) return
  // Alt and an arrow lead back to the last page.
  if (event.altKey || event.ctrlKey || event.metaKey) return
  const step = STEPS[key]
  const isRow = step && target.matches('[role="tab"], [role="radio"]:not(input)')
  const neighbour = isRow && findNeighbour(target, step)
  const isPressed = PRESSED_BY[key] && target.matches(PRESSED_BY[key])
  if (!neighbour && !isPressed) return
  // Else the page scrolls.
  event.preventDefault()
  if (neighbour) neighbour.focus()
  else if (!event.repeat) target.click()
}

/**
 * The browser's components press only buttons by key. With this the space bar presses tabs, switches and
 * choices as well, the arrows lead through a row of them, and Enter opens a link within a sentence.
 */
export function useKeyboardActivation() {
  useEffect(() => {
    document.addEventListener('keydown', press)
    return () => document.removeEventListener('keydown', press)
  }, [])
}
