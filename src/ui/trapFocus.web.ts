import type {ComponentRef} from 'react'
import type {View} from 'react-native'
import {focusContainer} from './focusContainer'
import {findLastFocused} from './restoreLostFocus'

const openSheets: HTMLElement[] = []

const MODAL = '[aria-modal="true"]'

function returnFocusToTrap() {
  const sheet = openSheets.at(-1)
  const focused = document.activeElement
  if (!sheet || !focused || sheet.contains(focused)) return
  // A modal window above the sheet keeps the focus itself, in its dialog or just around it.
  const dialog = focused.closest<HTMLElement>(MODAL) ?? focused.querySelector<HTMLElement>(MODAL)
  const isAbove = dialog && !openSheets.includes(dialog) && !dialog.contains(sheet)
  if (!isAbove) sheet.focus({preventScroll: true})
}

const FOCUSABLE_SELECTOR =
  'a[href], button, input, select, textarea, iframe, [tabindex], [contenteditable]'

/**
 * Wraps Tab from a modal window's last control to its first and back. Otherwise the focus would leave the
 * window, and the page below would scroll.
 */
function wrapTabFocus(event: KeyboardEvent) {
  if (event.key !== 'Tab') return
  const focused = document.activeElement
  const dialog = focused?.closest(MODAL)
  if (!focused || !dialog) return
  const controls = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    control =>
      control.tabIndex >= 0 &&
      !control.matches(':disabled, [inert] *') &&
      control.checkVisibility(),
  )
  const isAtEdge = event.shiftKey
    ? focused.contains(controls[0] ?? null)
    : focused === controls.at(-1) || focused === dialog
  if (!isAtEdge) return
  event.preventDefault()
  controls.at(event.shiftKey ? -1 : 0)?.focus()
}

// Listen in the capture phase, because text fields stop the event's propagation.
document.addEventListener('keydown', wrapTabFocus, true)

const dialogOf = (inside: ComponentRef<typeof View>) =>
  (inside as unknown as HTMLElement).parentElement

export function setDialogLabel(inside: ComponentRef<typeof View>, title?: string) {
  if (title) dialogOf(inside)?.setAttribute('aria-label', title)
}

/** Names a dialog without a title after the button that opened it. */
function nameAfterOpener(opened: Element | null, opener: Element | null) {
  if (!opened || opened.ariaLabel || !opener?.matches('button, [role="button"]')) return
  opened.ariaLabel = opener.ariaLabel ?? opener.textContent
}

/** Prevents browsers from scrolling the whole sheet up to show a focused field. */
export function preventSheetScroll(inside: ComponentRef<typeof View>) {
  const frame = dialogOf(inside)?.parentElement
  if (frame) frame.style.overflow = 'clip'
}

/**
 * Returns the focus to the control, or to the one focused before it if it can't be focused. If another window has taken
 * the focus by now, it stays there. If the app shows another screen by now, that screen's title gets the focus. Doesn't
 * scroll, since a list may have moved the control or reused it for another row.
 */
function restoreFocus(opener: Element | null) {
  const dialog = document.activeElement?.closest(MODAL)
  if (dialog && !dialog.contains(opener)) return
  const title = opener?.closest('[inert]') && document.querySelector('h1:not([inert] *)')
  const control = title || opener
  if (!(control instanceof HTMLElement) || control === document.body) return
  focusContainer(control)
  if (document.activeElement !== control) {
    findLastFocused(document.body)?.focus({preventScroll: true})
  }
}

/**
 * Moves the keyboard focus into a modal window. Runs before the modal stores the focused element itself,
 * because the modal would scroll the page when restoring it. Returns a function that restores the focus.
 */
export function moveFocusInto(inside: ComponentRef<typeof View>): () => void {
  const before = document.activeElement
  const target = inside as unknown as HTMLElement
  // Without a role, screen readers would read the whole content of the window at once.
  if (!target.role) target.role = 'group'
  const dialog = target.closest(MODAL)
  // React Native Web only sets the role after the window's animation, too late for screen readers to name the dialog.
  dialog?.setAttribute('role', 'dialog')
  // The view may be a menu inside an open dialog.
  nameAfterOpener(dialog?.contains(before) ? target : dialog, before)
  target.focus({preventScroll: true})
  return () => restoreFocus(before)
}

/**
 * Turns the parent of `inside` into a dialog that keeps the keyboard focus. Returns a function that
 * restores the previous focus.
 */
export function trapFocus(inside: ComponentRef<typeof View>): () => void {
  const sheet = dialogOf(inside)
  if (!sheet) return () => {}
  const before = document.activeElement
  sheet.setAttribute('role', 'dialog')
  sheet.setAttribute('aria-modal', 'true')
  nameAfterOpener(sheet, before)
  sheet.tabIndex = -1
  sheet.style.outline = 'none'
  if (openSheets.length === 0) document.addEventListener('focusin', returnFocusToTrap)
  openSheets.push(sheet)
  if (!sheet.contains(before)) sheet.focus({preventScroll: true})

  return () => {
    openSheets.splice(openSheets.indexOf(sheet), 1)
    // A sheet may stay mounted while its closing animation runs.
    sheet.removeAttribute('aria-modal')
    if (openSheets.length === 0) document.removeEventListener('focusin', returnFocusToTrap)
    restoreFocus(before)
  }
}
