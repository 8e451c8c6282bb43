import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/** Moves the keyboard focus to a view. Screen readers follow it. */
export function moveFocus(view: ComponentRef<typeof View> | null) {
  ;(view as HTMLElement | null)?.focus({preventScroll: true})
}
