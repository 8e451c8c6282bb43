import {
  type ComponentRef,
  type RefObject,
  useEffect,
  useInsertionEffect,
  useLayoutEffect,
  useRef,
} from 'react'
import type {View} from 'react-native'
import {focusContainer} from './focusContainer'

type ViewRef = RefObject<ComponentRef<typeof View> | null>

const elementOf = (ref?: ViewRef) => ref?.current as unknown as HTMLElement | null | undefined

const nameOf = (control: Element) => control.getAttribute('aria-label') ?? control.textContent

const buttonsIn = (place: HTMLElement) => [
  ...place.querySelectorAll<HTMLElement>('button, [role="button"]'),
]

interface Control {
  /** Weak, or each view that was ever open would stay in memory with its control. */
  element: WeakRef<HTMLElement>
  name: string | null
  /** Among the buttons of its view. */
  index: number
}

/**
 * The control itself where its view has stayed, or else the one that is called the same. The row of a
 * setting tells what was chosen, so it may be called differently: then the one that stands there.
 */
function findAgain(place: HTMLElement, {element, name, index}: Control) {
  const held = element.deref()
  if (held?.isConnected) return held
  const buttons = buttonsIn(place)
  return buttons.find(button => nameOf(button) === name) ?? buttons[index]
}

/**
 * A pressed control goes with its view, and the keyboard's focus with it. Give the returned ref to what
 * surrounds the views: the focus goes on at the start of the new one, or at its title where that stands
 * outside, and returns to the control when the view does.
 */
export function useFocusOnViewSwitch(view: string, title?: ViewRef): ViewRef {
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
        index: element ? buttonsIn(element).indexOf(control) : -1,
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
    if (!focused?.contains(element) && focused !== start) return
    focusContainer(start)
    if (!last) return
    // The rows of a list come with the next frame.
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === start) findAgain(element, last)?.focus()
    })
    return () => cancelAnimationFrame(frame)
  }, [view, title])
  return place
}
