import type {ComponentRef} from 'react'
import {AccessibilityInfo, type View} from 'react-native'

/** The screen reader finds an opened window by itself, but not what opens inside of one. */
export function trapFocus(inside: ComponentRef<typeof View>) {
  AccessibilityInfo.sendAccessibilityEvent(inside, 'focus')
  return () => {}
}

export const moveFocusInto = (_inside: ComponentRef<typeof View>) => () => {}

export const setDialogLabel = (_inside: ComponentRef<typeof View>, _title?: string) => {}

export const preventSheetScroll = (_inside: ComponentRef<typeof View>) => {}
