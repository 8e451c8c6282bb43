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

const buttonsIn = (container: HTMLElement) => [
  ...container.querySelectorAll<HTMLElement>('button, [role="button"]'),
]

interface Control {
  /** A weak reference, so that closed views can be garbage collected. */
  element: WeakRef<HTMLElement>
  name: string | null
  /** Index among the buttons of its view. */
  index: number
}

/**
 * Finds a control after its view was mounted again: the same element, a button with the same name, or the
 * one at the same index. A button that shows the selected value may have a new name.
 */
function findControl(container: HTMLElement, {element, name, index}: Control) {
  const previous = element.deref()
  if (previous?.isConnected) return previous
  const buttons = buttonsIn(container)
  return buttons.find(button => nameOf(button) === name) ?? buttons[index]
}

/**
 * Keeps the keyboard focus when one view replaces another, which removes the pressed control. Attach the
 * returned ref to the container of the views. The focus moves to the start of the new view, or to `title`
 * if that is outside the container. When the user returns, the focus returns to the control.
 */
export function useFocusOnViewSwitch(view: string, title?: ViewRef): ViewRef {
  const container = useRef<ComponentRef<typeof View>>(null)
  const currentView = useRef(view)
  const previousView = useRef(view)
  const lastControls = useRef(new Map<string, Control>())
  useEffect(() => {
    const element = elementOf(container)
    const recordFocus = ({target}: FocusEvent) => {
      const control = target as HTMLElement
      lastControls.current.set(currentView.current, {
        element: new WeakRef(control),
        name: nameOf(control),
        index: element ? buttonsIn(element).indexOf(control) : -1,
      })
    }
    element?.addEventListener('focusin', recordFocus)
    return () => element?.removeEventListener('focusin', recordFocus)
  }, [])
  // Runs before a field of the new view can take the focus.
  useInsertionEffect(() => {
    currentView.current = view
  }, [view])
  useLayoutEffect(() => {
    if (previousView.current === view) return
    previousView.current = view
    const last = lastControls.current.get(view)
    const element = elementOf(container)
    if (!element) return
    const start = elementOf(title) ?? element
    // Continue only if the focus was lost with the old view or is still at its start.
    const focused = document.activeElement
    if (!focused?.contains(element) && focused !== start) return
    focusContainer(start)
    if (!last) return
    // Lists render their rows in the next frame.
    const frame = requestAnimationFrame(() => {
      if (document.activeElement === start) findControl(element, last)?.focus()
    })
    return () => cancelAnimationFrame(frame)
  }, [view, title])
  return container
}
