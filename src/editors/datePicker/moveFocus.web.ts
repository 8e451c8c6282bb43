import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/** Leads the keyboard, and with it a screen reader, to a view. */
export function moveFocus(view: ComponentRef<typeof View> | null) {
  ;(view as HTMLElement | null)?.focus({preventScroll: true})
}
