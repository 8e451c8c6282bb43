import type {ComponentRef} from 'react'
import {AccessibilityInfo, type View} from 'react-native'

/** Moves the screen reader into a view that opened inside a window. For new windows it moves by itself. */
export function trapFocus(inside: ComponentRef<typeof View>) {
  AccessibilityInfo.sendAccessibilityEvent(inside, 'focus')
  return () => {}
}

export const moveFocusInto = (_inside: ComponentRef<typeof View>) => () => {}

export const setDialogLabel = (_inside: ComponentRef<typeof View>, _title?: string) => {}

export const preventSheetScroll = (_inside: ComponentRef<typeof View>) => {}
