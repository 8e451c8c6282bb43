import {useBottomSheetInternal} from '@gorhom/bottom-sheet'
import {useEffect, useRef} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * Lets the bottom sheet avoid the keyboard while the editor page has the focus, as it does for its own text fields.
 * Returns a function that takes the focused native view, or null when the page loses the focus.
 */
export function useSheetKeyboardTarget() {
  const {animatedKeyboardState, textInputNodesRef} = useBottomSheetInternal()
  const registered = useRef<number | null>(null)

  const register = useLatestCallback((node: number | null) => {
    const previous = registered.current
    registered.current = node
    if (previous !== null) textInputNodesRef.current.delete(previous)
    if (node !== null) textInputNodesRef.current.add(node)
    animatedKeyboardState.set(state =>
      node === null && state.target !== previous ? state : {...state, target: node ?? undefined},
    )
  })
  useEffect(() => () => register(null), [register])
  return register
}
