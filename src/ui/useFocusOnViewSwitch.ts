import {type ComponentRef, type RefObject, useRef} from 'react'
import type {View} from 'react-native'

type ViewRef = RefObject<ComponentRef<typeof View> | null>

/** Not needed on phones, where the screen reader moves to a new view by itself. */
export const useFocusOnViewSwitch = (_view: string, _title?: ViewRef): ViewRef => useRef(null)
