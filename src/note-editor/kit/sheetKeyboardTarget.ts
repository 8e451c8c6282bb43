import {useBottomSheetInternal} from '@gorhom/bottom-sheet'
import {useEffect, useRef} from 'react'
import {useLatestCallback} from '@/ui/useLatestCallback'

/**
 * Lets the sheet make room for the keyboard when the cursor is in the page, as it does for its own text fields.
 * Takes the page's native view, or nothing when the cursor has left.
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
