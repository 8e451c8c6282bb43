import {type ComponentRef, type RefObject, useEffect, useLayoutEffect, useRef} from 'react'
import type {View} from 'react-native'

type ViewRef = RefObject<ComponentRef<typeof View> | null>

const elementOf = (ref?: ViewRef) => ref?.current as unknown as HTMLElement | null | undefined

const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent

const findButton = (place: HTMLElement, name: string | null) =>
  [...place.querySelectorAll<HTMLElement>('button, [role="button"]')].find(
    button => nameOf(button) === name,
  )

function focusStart(start: HTMLElement) {
  start.role = 'group'
  start.tabIndex = -1
  // Only for now: it would take the focus at every press on a text.
  start.addEventListener('blur', () => start.removeAttribute('tabindex'), {once: true})
  start.focus({preventScroll: true})
}

/**
 * A pressed control goes with its view, and the keyboard's focus with it. Give the returned ref to what
 * surrounds the views: the focus goes on at the start of the new one, or at its title where that stands
 * outside, and returns to the control when the view does.
 */
export function useSwitchedFocus(view: string, title?: ViewRef): ViewRef {
  const place = useRef<ComponentRef<typeof View>>(null)
  const shown = useRef(view)
  const lastControls = useRef(new Map<string, string | null>())
  useEffect(() => {
    const element = elementOf(place)
    const remember = ({target}: FocusEvent) =>
      lastControls.current.set(shown.current, nameOf(target as Element))
    element?.addEventListener('focusin', remember)
    return () => element?.removeEventListener('focusin', remember)
  }, [])
  useLayoutEffect(() => {
    if (shown.current === view) return
    const name = lastControls.current.get(view)
    shown.current = view
    // The rows of a list come with the next frame.
    const frame = requestAnimationFrame(() => {
      const element = elementOf(place)
      if (!element || document.activeElement !== document.body) return
      const control = name && findButton(element, name)
      if (control) control.focus()
      else focusStart(elementOf(title) ?? element)
    })
    return () => cancelAnimationFrame(frame)
  }, [view, title])
  return place
}
