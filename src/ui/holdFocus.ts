import type {ComponentRef} from 'react'
import {AccessibilityInfo, type View} from 'react-native'

/** The screen reader finds an opened window by itself, but not what opens inside of one. */
export function holdFocus(inside: ComponentRef<typeof View>) {
  AccessibilityInfo.sendAccessibilityEvent(inside, 'focus')
  return () => {}
}

export const takeFocus = (_inside: ComponentRef<typeof View>) => () => {}

export const nameDialog = (_inside: ComponentRef<typeof View>, _title?: string) => {}

export const holdInPlace = (_inside: ComponentRef<typeof View>) => {}
