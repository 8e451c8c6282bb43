/** The open sheets, panels and dialogs, which the browser's back button closes first. */
const openLayers = new Set<object>()

/** Key of the history entry to return to; null unless a Back navigation is being undone. */
let restoredKey: string | null = null

/**
 * Remembers the current entry when the user navigates back while something is open. The app's own
 * `history.back()` isn't user-initiated and is ignored.
 */
function onNavigate({navigationType, userInitiated, destination}: NavigateEvent) {
  const current = navigation.currentEntry
  const isUserStep = navigationType === 'traverse' && userInitiated && destination.sameDocument
  if (!isUserStep || !current || destination.index > current.index || openLayers.size === 0) return
  restoredKey ??= current.key
}

/**
 * Undoes the Back navigation. Browsers let a page cancel only the first of two, so we navigate forward
 * again. The router doesn't receive the event, so the screen doesn't change.
 */
function onPopState(event: PopStateEvent) {
  // If the entry no longer exists, because a new entry replaced it, the Back navigation isn't undone.
  if (!navigation.entries().some(({key}) => key === restoredKey)) restoredKey = null
  if (restoredKey === null) return
  event.stopImmediatePropagation()
  if (navigation.currentEntry?.key !== restoredKey) {
    // Rejects when the user goes back again meanwhile; that navigation's popstate event then returns here.
    navigation.traverseTo(restoredKey).committed?.catch(() => {})
    return
  }
  restoredKey = null
  // The topmost sheet, panel or dialog closes on Escape.
  document.dispatchEvent(new KeyboardEvent('keyup', {key: 'Escape', bubbles: true}))
}

const hasNavigationApi = 'navigation' in window
if (hasNavigationApi) {
  navigation.addEventListener('navigate', onNavigate)
  // Registered on import, because the router's listener must not run first.
  window.addEventListener('popstate', onPopState)
}

/**
 * Makes the browser's Back button press Escape instead of leaving the screen, like Android's back key,
 * until the returned function is called. Browsers without the Navigation API still go back.
 */
export function interceptBrowserBack(): () => void {
  if (!hasNavigationApi) return () => {}
  const layer = {}
  openLayers.add(layer)
  // Leaving the app can't be undone, so add a history entry if the previous one isn't the app's. Browsers
  // skip entries that a page adds before the user interacts with it.
  const previous = navigation.entries()[(navigation.currentEntry?.index ?? 0) - 1]
  if (!previous?.sameDocument && navigator.userActivation.hasBeenActive) {
    history.pushState(history.state, '')
  }
  return () => void openLayers.delete(layer)
}
