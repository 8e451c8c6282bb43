/** Leads the keyboard's focus, and a screen reader, to where a piece of the page begins. */
export function focusContainer(start: HTMLElement) {
  if (start.tabIndex < 0 && !start.hasAttribute('tabindex')) {
    start.role ||= 'group'
    start.tabIndex = -1
    start.style.outline = 'none'
    // Only for now: it would take the focus at every press on a text.
    start.addEventListener('blur', () => start.removeAttribute('tabindex'), {once: true})
  }
  start.focus({preventScroll: true})
}
