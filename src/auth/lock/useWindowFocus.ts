import {type ComponentRef, useRef} from 'react'
import type {View} from 'react-native'

/** On the phone a new window has the focus by itself. */
export const useWindowFocus = () => useRef<ComponentRef<typeof View>>(null)
