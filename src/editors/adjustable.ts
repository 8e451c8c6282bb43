/*
 * Turns arrow keys and screen reader actions into the same steps of 1 or -1, so one `onStep`
 * callback can serve both. The callback decides what a step means and where the value's limits
 * are.
 */
import type {KeyDownEvent, ViewProps} from 'react-native'

type Step = 1 | -1

const KEY_STEPS: Readonly<Record<string, Step>> = {
  ArrowUp: 1,
  ArrowRight: 1,
  ArrowDown: -1,
  ArrowLeft: -1,
}

export const stepByArrowKey = (onStep: (step: Step) => void) => (event: KeyDownEvent) => {
  const step = KEY_STEPS[event.nativeEvent.key]
  // Other keys have no entry and leave here before `preventDefault`, so Tab, for example, still
  // moves the focus.
  if (!step) return
  // Arrow keys would scroll the page.
  event.preventDefault()
  onStep(step)
}

/** Returns props that let screen readers increase and decrease a value. */
export const adjustableProps = (
  onStep: (step: Step) => void,
  labels: {increase: string; decrease: string},
): Pick<ViewProps, 'accessibilityRole' | 'accessibilityActions' | 'onAccessibilityAction'> => ({
  accessibilityRole: 'adjustable',
  accessibilityActions: [
    {name: 'increment', label: labels.increase},
    {name: 'decrement', label: labels.decrease},
  ],
  onAccessibilityAction: ({nativeEvent}) => {
    if (nativeEvent.actionName === 'increment') onStep(1)
    if (nativeEvent.actionName === 'decrement') onStep(-1)
  },
})
