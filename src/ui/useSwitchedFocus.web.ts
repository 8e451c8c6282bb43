import {
  type ComponentRef,
  type RefObject,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import type {View} from 'react-native'

type ViewRef = RefObject<ComponentRef<typeof View> | null>

const elementOf = (ref?: ViewRef) => ref?.current as unknown as HTMLElement | null | undefined

const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent

interface Control {
  /** Weak, or each view that was ever open would stay in memory with its control. */
  element: WeakRef<HTMLElement>
  name: string | null
}

/** The control itself where its view has stayed, or else the one that is called the same. */
function findAgain(place: HTMLElement, {element, name}: Control) {
  const held = element.deref()
  if (held?.isConnected) return held
  const buttons = [...place.querySelectorAll<HTMLElement>('button, [role="button"]')]
  return buttons.find(button => nameOf(button) === name)
}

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
  const lastShown = useRef(view)
  const lastControls = useRef(new Map<string, Control>())
  useEffect(() => {
    const element = elementOf(place)
    const remember = ({target}: FocusEvent) => {
      const control = target as HTMLElement
      lastControls.current.set(shown.current, {
        element: new WeakRef(control),
        name: nameOf(control),
      })
    }
    element?.addEventListener('focusin', remember)
    return () => element?.removeEventListener('focusin', remember)
  }, [])
  // Before a field of the new view takes the focus by itself.
  useInsertionEffect(() => {
    shown.current = view
  }, [view])
  useLayoutEffect(() => {
    if (lastShown.current === view) return
    lastShown.current = view
    const last = lastControls.current.get(view)
    const element = elementOf(place)
    if (!element) return
    const start = elementOf(title) ?? element
    // The focus went with the view that has left, or had not gone on from its start.
    const focused = document.activeElement
    if (focused !== document.body && focused !== start) return
    focusStart(start)
    if (!last) return
    // The rows of a list come with the next frame.
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === start) findAgain(element, last)?.focus()
    })
    return () => cancelAnimationFrame(frame)
  }, [view, title])
  return place
}
