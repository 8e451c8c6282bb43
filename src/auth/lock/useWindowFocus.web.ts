import {type ComponentRef, useEffect, useRef} from 'react'
import type {View} from 'react-native'

/**
 * Takes the keyboard's focus for as long as the window is there. By itself it would come only when
 * the window has faded in, and until then keys would reach what lies beneath.
 */
export function useWindowFocus() {
  const window = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => {
    const before = document.activeElement
    ;(window.current as HTMLElement | null)?.focus({preventScroll: true})
    return () => {
      if (before instanceof HTMLElement && document.contains(before))
        before.focus({preventScroll: true})
    }
  }, [])
  return window
}
