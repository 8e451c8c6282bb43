import {focusContainer} from './focusContainer'

/** The control itself, and outwards all that it stands in: once it has gone, only this tells its place. */
let focusPath: HTMLElement[] = []

/** Weak, or they would keep views in memory that have long gone. */
let recentlyFocused: WeakRef<HTMLElement>[] = []
const VISITS = 100

let lastKey = ''

const isLost = () => document.activeElement === document.body

function remember({target}: FocusEvent) {
  recentlyFocused = [new WeakRef(target as HTMLElement), ...recentlyFocused.slice(0, VISITS)]
  focusPath = []
  for (let at = target as HTMLElement | null; at && at !== document.body; at = at.parentElement) {
    focusPath.push(at)
  }
}

/**
 * Whoever presses beside a control leaves it by intention. One that goes or is switched off only has
 * lost the focus, and so has a field that gives it up at Enter, since a phone's keyboard would stay open.
 */
const leave = () =>
  queueMicrotask(() => {
    const [control, around] = focusPath
    if (!isLost() || !control?.isConnected || control.matches(':disabled')) return
    focusPath = []
    if (lastKey === 'Enter' && around) focusContainer(around)
  })

const isField = (control: HTMLElement) => control.matches('input, textarea')

/** A finger gets no field back, or the phone's keyboard would come up. */
const isWelcome = (control: HTMLElement) => lastKey !== '' || !isField(control)

const isReachable = (control: HTMLElement) =>
  control.tabIndex >= 0 && control.checkVisibility() && !control.closest(':disabled, [inert]')

/** Where the focus was before in this part of the page. */
export const findLastFocused = (place: HTMLElement): HTMLElement | undefined =>
  recentlyFocused
    .map(control => control.deref())
    .find(
      control => control && place.contains(control) && isReachable(control) && isWelcome(control),
    )

/** With its whole view gone, to where the focus was before; else no button is worth another quick press. */
function focusFallback(around: readonly HTMLElement[]) {
  // A window that has closed may leave its empty frame behind.
  const place = around.find(({isConnected, firstChild}) => isConnected && firstChild)
  focusPath = []
  const last = findLastFocused(place ?? document.body)
  const next = last && (place !== around[0] || isField(last)) ? last : place
  if (next) focusContainer(next)
}

/** Longer than most work takes that a button rests for. */
const DISABLED_GRACE_MS = 800
let rest: ReturnType<typeof setTimeout> | undefined

function recoverFocus() {
  const [control, ...around] = focusPath
  if (control?.matches(':disabled')) {
    clearTimeout(rest)
    rest = setTimeout(() => {
      if (focusPath[0] === control && isLost()) focusFallback(around)
    }, DISABLED_GRACE_MS)
  } else if (control && isLost()) {
    if (!control.isConnected) focusFallback(around)
    else if (isWelcome(control)) control.focus({preventScroll: true})
  }
}

const noteKey = ({key}: KeyboardEvent) => void (lastKey = key)
const notePointer = () => void (lastKey = '')

/** Until the returned function ends it. */
export function restoreLostFocus(): () => void {
  const changes = new MutationObserver(() => {
    // Later than those who know a better place, as the next row of a list.
    if (focusPath[0] && (isLost() || focusPath[0].matches(':disabled')))
      requestAnimationFrame(recoverFocus)
  })
  changes.observe(document.body, {subtree: true, childList: true, attributeFilter: ['disabled']})
  document.addEventListener('focusin', remember)
  document.addEventListener('focusout', leave)
  document.addEventListener('keydown', noteKey, true)
  document.addEventListener('pointerdown', notePointer, true)
  return () => {
    changes.disconnect()
    document.removeEventListener('focusin', remember)
    document.removeEventListener('focusout', leave)
    document.removeEventListener('keydown', noteKey, true)
    document.removeEventListener('pointerdown', notePointer, true)
  }
}
