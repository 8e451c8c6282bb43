import {useEffect} from 'react'

const SPACE_SELECTOR = ['tab', 'radio', 'checkbox', 'switch']
  .map(role => `[role="${role}"]:not(input)`)
  .join()

/** Selectors of controls that React Native Web doesn't activate with these keys. */
const ACTIVATED_BY_KEY: Readonly<Record<string, string>> = {
  ' ': SPACE_SELECTOR,
  // Links inside a text.
  Enter: 'span[role="link"]:not([href])',
}

const STEPS: Readonly<Record<string, 1 | -1>> = {
  ArrowRight: 1,
  ArrowDown: 1,
  ArrowLeft: -1,
  ArrowUp: -1,
}

/** Returns the next or previous tab or radio button of the group, wrapping around at the ends. */
function findNeighbour(control: HTMLElement, step: 1 | -1) {
  const row = control.closest('[role="tablist"], [role="radiogroup"]')
  const controls = [
    ...(row?.querySelectorAll<HTMLElement>(`[role="${control.role}"]`) ?? []),
  ].filter(({tabIndex}) => tabIndex >= 0)
  return controls.at((controls.indexOf(control) + step) % controls.length)
}

function handleKey(event: KeyboardEvent) {
  const {key, target} = event
  if (event.defaultPrevented || !(target instanceof HTMLElement)) return
  // Alt with an arrow key goes back in the browser's history.
  if (event.altKey || event.ctrlKey || event.metaKey) return
  const step = STEPS[key]
  const isRow = step && target.matches('[role="tab"], [role="radio"]:not(input)')
  const neighbour = isRow && findNeighbour(target, step)
  const isPressed = ACTIVATED_BY_KEY[key] && target.matches(ACTIVATED_BY_KEY[key])
  if (!neighbour && !isPressed) return
  // By default, these keys scroll the page.
  event.preventDefault()
  if (neighbour) neighbour.focus()
  else if (!event.repeat) target.click()
}

/**
 * React Native Web activates only buttons by keyboard. This hook adds the space bar for tabs, switches,
 * checkboxes and radio buttons, arrow keys for moving between tabs or radio buttons, and Enter for links in
 * texts.
 */
export function useKeyboardActivation() {
  useEffect(() => {
    document.addEventListener('keydown', handleKey)
    return () => document.removeEventListener('keydown', handleKey)
  }, [])
}
