import {useEffect} from 'react'
import {focusStart} from './focusStart'

/** The control itself, and outwards all that it stands in: once it has gone, only this tells its place. */
let path: HTMLElement[] = []

/** Weak, or they would keep views in memory that have long gone. */
let visited: WeakRef<HTMLElement>[] = []
const VISITS = 12

const isLost = () => document.activeElement === document.body

function remember({target}: FocusEvent) {
  visited = [new WeakRef(target as HTMLElement), ...visited.slice(0, VISITS)]
  path = []
  for (let at = target as HTMLElement | null; at && at !== document.body; at = at.parentElement) {
    path.push(at)
  }
}

/** Whoever presses beside a control leaves it by intention. One that goes or is switched off only has lost it. */
const forget = () =>
  queueMicrotask(() => {
    if (isLost() && path[0]?.isConnected && !path[0].matches(':disabled')) path = []
  })

const findVisited = (place: HTMLElement) =>
  visited
    .map(control => control.deref())
    .find(
      control =>
        control &&
        control.tabIndex >= 0 &&
        place.contains(control) &&
        control.checkVisibility() &&
        !control.closest(':disabled, [inert]'),
    )

function goOn() {
  const [control, ...around] = path
  if (!control || !isLost()) return
  if (!control.isConnected) {
    const place = around.find(({isConnected}) => isConnected)
    path = []
    if (place) focusStart(findVisited(place) ?? place)
  } else if (!control.matches(':disabled')) control.focus({preventScroll: true})
}

/**
 * A button that goes with its press, or rests until its work is done, would drop the keyboard's focus to
 * the page, and a screen reader begin from the top. So the focus returns to where it was before in what
 * stood around the button, or to the button itself as soon as it can be pressed again.
 */
export function useKeptFocus() {
  useEffect(() => {
    const changes = new MutationObserver(() => {
      // Later than those who know a better place, as the next row of a list.
      if (path.length > 0 && isLost()) requestAnimationFrame(goOn)
    })
    changes.observe(document.body, {subtree: true, childList: true, attributeFilter: ['disabled']})
    document.addEventListener('focusin', remember)
    document.addEventListener('focusout', forget)
    return () => {
      changes.disconnect()
      document.removeEventListener('focusin', remember)
      document.removeEventListener('focusout', forget)
    }
  }, [])
}
