import type {ComponentRef, RefObject} from 'react'
import type {View} from 'react-native'

/** Not needed on phones, where the screen reader keeps its position in a list. */
export const useRowFocus = (
  _recordId: string,
  _control?: string,
): RefObject<ComponentRef<typeof View> | null> | undefined => undefined
