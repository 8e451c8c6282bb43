import type {ComponentRef} from 'react'
import type {View} from 'react-native'

const layers: HTMLElement[] = []

function bringBack(event: FocusEvent) {
  const layer = layers.at(-1)
  const target = event.target
  if (!layer || !(target instanceof Element) || layer.contains(target)) return
  // A modal window may stand above the sheet and keeps the focus itself.
  if (!target.closest('[aria-modal="true"]')) layer.focus()
}

const dialogOf = (inside: ComponentRef<typeof View>) =>
  (inside as unknown as HTMLElement).parentElement

export function nameDialog(inside: ComponentRef<typeof View>, title?: string) {
  if (title) dialogOf(inside)?.setAttribute('aria-label', title)
}

/**
 * Makes what surrounds `inside` a dialog that keeps the keyboard's focus, until the returned function
 * gives it back to where it was.
 */
export function holdFocus(inside: ComponentRef<typeof View>): () => void {
  const layer = dialogOf(inside)
  if (!layer) return () => {}
  const before = document.activeElement
  layer.setAttribute('role', 'dialog')
  layer.setAttribute('aria-modal', 'true')
  layer.tabIndex = -1
  layer.style.outline = 'none'
  if (layers.length === 0) document.addEventListener('focusin', bringBack)
  layers.push(layer)
  if (!layer.contains(before)) layer.focus({preventScroll: true})

  return () => {
    layers.splice(layers.indexOf(layer), 1)
    if (layers.length === 0) document.removeEventListener('focusin', bringBack)
    if (before instanceof HTMLElement && document.contains(before)) {
      before.focus({preventScroll: true})
    }
  }
}
