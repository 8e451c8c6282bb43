import type {ComponentRef, RefObject} from 'react'
import type {View} from 'react-native'

/** On the phone a screen reader looks after its own place in a list. */
export const useRowFocus = (
  _recordId: string,
  _control?: string,
): RefObject<ComponentRef<typeof View> | null> | undefined => undefined
