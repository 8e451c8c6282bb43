/** One for each thing that lies open over a screen. */
const open = new Set<object>()

/** The place in the browser's history that the user is brought back to, while that is under way. */
let kept: string | null = null

/** Only the user's own steps back count: the app makes others when it has closed something. */
function onNavigate({navigationType, userInitiated, destination}: NavigateEvent) {
  const here = navigation.currentEntry
  const isOwnStep = navigationType === 'traverse' && userInitiated && destination.sameDocument
  if (!isOwnStep || !here || destination.index > here.index || open.size === 0) return
  kept ??= here.key
}

/**
 * Undoes the step, since a browser lets a page forbid only the first of two. The router hears nothing of it,
 * so the screen stands still.
 */
function onStep(event: PopStateEvent) {
  // What has been opened meanwhile may have taken that place, and the step counts.
  if (!navigation.entries().some(({key}) => key === kept)) kept = null
  if (kept === null) return
  event.stopImmediatePropagation()
  if (navigation.currentEntry?.key !== kept) {
    // Another step may come between; its own end leads back here.
    navigation.traverseTo(kept).committed?.catch(() => {})
    return
  }
  kept = null
  // What lies on top closes with this key already.
  document.dispatchEvent(new KeyboardEvent('keyup', {key: 'Escape', bubbles: true}))
}

const canTell = 'navigation' in window
if (canTell) {
  navigation.addEventListener('navigate', onNavigate)
  // At once, since whoever listens first hears first, and the router is about to.
  window.addEventListener('popstate', onStep)
}

/**
 * From now on until the returned function is called, the browser's Back presses Escape and the screen stays,
 * as with the phone's back key. A browser that says nothing of its steps goes back all the same.
 */
export function interceptBrowserBack(): () => void {
  if (!canTell) return () => {}
  const own = {}
  open.add(own)
  // A step out of the app can't be undone, so there has to be one inside it. Browsers pass over what a page
  // adds before the user has touched it.
  const before = navigation.entries()[(navigation.currentEntry?.index ?? 0) - 1]
  if (!before?.sameDocument && navigator.userActivation.hasBeenActive) {
    history.pushState(history.state, '')
  }
  return () => void open.delete(own)
}
