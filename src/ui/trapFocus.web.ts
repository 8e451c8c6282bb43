import type {ComponentRef} from 'react'
import type {View} from 'react-native'
import {findLastFocused} from './restoreLostFocus'

const layers: HTMLElement[] = []

const MODAL = '[aria-modal="true"]'

function returnFocusToTrap() {
  const layer = layers.at(-1)
  const focused = document.activeElement
  if (!layer || !focused || layer.contains(focused)) return
  // A modal window may stand above the sheet and keeps the focus itself, in or just around its dialog.
  const dialog = focused.closest<HTMLElement>(MODAL) ?? focused.querySelector<HTMLElement>(MODAL)
  const isAbove = dialog && !layers.includes(dialog) && !dialog.contains(layer)
  if (!isAbove) layer.focus({preventScroll: true})
}

const FOCUSABLE_SELECTOR =
  'a[href], button, input, select, textarea, iframe, [tabindex], [contenteditable]'

/**
 * Leads from a modal window's last control to its first and back, or the page below would scroll to a
 * control of its own, and the way back would end where the focus has started.
 */
function wrapTabFocus(event: KeyboardEvent) {
  if (event.key !== 'Tab') return
  const focused = document.activeElement
  const dialog = focused?.closest(MODAL)
  if (!focused || !dialog) return
  const stops = [...dialog.querySelectorAll<HTMLElement>(FOCUSABLE_SELECTOR)].filter(
    stop => stop.tabIndex >= 0 && !stop.matches(':disabled, [inert] *') && stop.checkVisibility(),
  )
  const isAtEdge = event.shiftKey
    ? focused.contains(stops[0] ?? null)
    : focused === stops.at(-1) || focused === dialog
  if (!isAtEdge) return
  event.preventDefault()
  stops.at(event.shiftKey ? -1 : 0)?.focus()
}

// Text fields keep their keys to themselves.
document.addEventListener('keydown', wrapTabFocus, true)

const dialogOf = (inside: ComponentRef<typeof View>) =>
  (inside as unknown as HTMLElement).parentElement

export function setDialogLabel(inside: ComponentRef<typeof View>, title?: string) {
  if (title) dialogOf(inside)?.setAttribute('aria-label', title)
}

/** Without a title of its own it is called as the button that opened it. */
function nameAfterOpener(opened: Element | null, opener: Element | null) {
  if (!opened || opened.ariaLabel || !opener?.matches('button, [role="button"]')) return
  opened.ariaLabel = opener.ariaLabel ?? opener.textContent
}

/** A browser that brings a focused field into view would push a whole sheet up and leave it there. */
export function preventSheetScroll(inside: ComponentRef<typeof View>) {
  const frame = dialogOf(inside)?.parentElement
  if (frame) frame.style.overflow = 'clip'
}

/**
 * Where the control can't take it any more, to the one before it. Without scrolling: a list may have moved
 * that control far away, or made it another row's.
 */
function restoreFocus(control: Element | null) {
  if (!(control instanceof HTMLElement) || control === document.body) return
  control.focus({preventScroll: true})
  if (document.activeElement !== control) {
    findLastFocused(document.body)?.focus({preventScroll: true})
  }
}

/**
 * Moves the keyboard's focus into a modal window before the window itself looks where it was, since it
 * would scroll the page on its way back. Returns how to give it back.
 */
export function moveFocusInto(inside: ComponentRef<typeof View>): () => void {
  const before = document.activeElement
  const target = inside as unknown as HTMLElement
  // Without a role a screen reader would begin with everything that stands in the window, in one breath.
  if (!target.role) target.role = 'group'
  const dialog = target.closest(MODAL)
  // A menu may open inside of one.
  nameAfterOpener(dialog?.contains(before) ? target : dialog, before)
  target.focus({preventScroll: true})
  return () => restoreFocus(before)
}

/**
 * Makes what surrounds `inside` a dialog that keeps the keyboard's focus, until the returned function
 * gives it back to where it was.
 */
export function trapFocus(inside: ComponentRef<typeof View>): () => void {
  const layer = dialogOf(inside)
  if (!layer) return () => {}
  const before = document.activeElement
  layer.setAttribute('role', 'dialog')
  layer.setAttribute('aria-modal', 'true')
  nameAfterOpener(layer, before)
  layer.tabIndex = -1
  layer.style.outline = 'none'
  if (layers.length === 0) document.addEventListener('focusin', returnFocusToTrap)
  layers.push(layer)
  if (!layer.contains(before)) layer.focus({preventScroll: true})

  return () => {
    layers.splice(layers.indexOf(layer), 1)
    if (layers.length === 0) document.removeEventListener('focusin', returnFocusToTrap)
    restoreFocus(before)
  }
}
