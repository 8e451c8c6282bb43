/** Moves the focus of keyboard and screen reader to the start of a view. */
export function focusContainer(start: HTMLElement) {
  if (start.tabIndex < 0 && !start.hasAttribute('tabindex')) {
    start.role ||= 'group'
    start.tabIndex = -1
    start.style.outline = 'none'
    // Removed on blur, because the view would otherwise take the focus on every press inside it.
    start.addEventListener('blur', () => start.removeAttribute('tabindex'), {once: true})
  }
  start.focus({preventScroll: true})
}
