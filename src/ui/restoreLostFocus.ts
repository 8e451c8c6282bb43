import {focusContainer} from './focusContainer'

/**
 * The last focused control and its ancestors. Once the control has been removed, only this list tells where
 * it was.
 */
let focusPath: HTMLElement[] = []

/** Weak references, so that removed views can be garbage collected. */
let recentlyFocused: WeakRef<HTMLElement>[] = []
const MAX_RECENT = 100

let lastKey = ''

const isLost = () => document.activeElement === document.body

function recordFocus({target}: FocusEvent) {
  recentlyFocused = [new WeakRef(target as HTMLElement), ...recentlyFocused.slice(0, MAX_RECENT)]
  focusPath = []
  for (let at = target as HTMLElement | null; at && at !== document.body; at = at.parentElement) {
    focusPath.push(at)
  }
}

/**
 * Forgets the control if the user has blurred it on purpose, by pressing outside. A control that was
 * removed or disabled has lost the focus by itself. So has a field that blurs on Enter to close the
 * keyboard; its parent gets the focus.
 */
const handleBlur = () =>
  queueMicrotask(() => {
    const [control, around] = focusPath
    if (!isLost() || !control?.isConnected || control.matches(':disabled')) return
    focusPath = []
    if (lastKey === 'Enter' && around) focusContainer(around)
  })

const isField = (control: HTMLElement) => control.matches('input, textarea')

/** After a touch, text fields aren't focused, because that would open the phone's keyboard. */
const mayFocus = (control: HTMLElement) => lastKey !== '' || !isField(control)

const isReachable = (control: HTMLElement) =>
  control.tabIndex >= 0 && control.checkVisibility() && !control.closest(':disabled, [inert]')

/** Returns the control in `container` that was focused last and can still be focused. */
export const findLastFocused = (container: HTMLElement): HTMLElement | undefined =>
  recentlyFocused
    .map(control => control.deref())
    .find(
      control =>
        control && container.contains(control) && isReachable(control) && mayFocus(control),
    )

/**
 * Moves the focus after the focused control was removed: to the control focused before if its whole view is
 * gone, otherwise to the surrounding view. Another button there isn't focused, since a second quick press
 * would trigger it.
 */
function focusFallback(around: readonly HTMLElement[]) {
  // A closed window may leave an empty element behind.
  const container = around.find(({isConnected, firstChild}) => isConnected && firstChild)
  focusPath = []
  const last = findLastFocused(container ?? document.body)
  const next = last && (container !== around[0] || isField(last)) ? last : container
  if (next) focusContainer(next)
}

/** How long a disabled control may keep the focus. Most actions that disable their button end sooner. */
const DISABLED_GRACE_MS = 800
let graceTimer: ReturnType<typeof setTimeout> | undefined

function recoverFocus() {
  const [control, ...around] = focusPath
  if (control?.matches(':disabled')) {
    clearTimeout(graceTimer)
    graceTimer = setTimeout(() => {
      if (focusPath[0] === control && isLost()) focusFallback(around)
    }, DISABLED_GRACE_MS)
  } else if (control && isLost()) {
    if (!control.isConnected) focusFallback(around)
    else if (mayFocus(control)) control.focus({preventScroll: true})
  }
}

const recordKey = ({key}: KeyboardEvent) => void (lastKey = key)
const recordPointer = () => void (lastKey = '')

/** Restores lost focus until the returned function is called. */
export function restoreLostFocus(): () => void {
  const changes = new MutationObserver(() => {
    // Runs in the next frame, after code that moves the focus to a better place, such as the next row of a
    // list.
    if (focusPath[0] && (isLost() || focusPath[0].matches(':disabled')))
      requestAnimationFrame(recoverFocus)
  })
  changes.observe(document.body, {subtree: true, childList: true, attributeFilter: ['disabled']})
  document.addEventListener('focusin', recordFocus)
  document.addEventListener('focusout', handleBlur)
  document.addEventListener('keydown', recordKey, true)
  document.addEventListener('pointerdown', recordPointer, true)
  return () => {
    changes.disconnect()
    document.removeEventListener('focusin', recordFocus)
    document.removeEventListener('focusout', handleBlur)
    document.removeEventListener('keydown', recordKey, true)
    document.removeEventListener('pointerdown', recordPointer, true)
  }
}
