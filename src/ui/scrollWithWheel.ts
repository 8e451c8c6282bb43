import type {ComponentRef} from 'react'
import type {ScrollView} from 'react-native'

/** A phone has no mouse wheel. */
export const scrollWithWheel = (_row: ComponentRef<typeof ScrollView>) => () => {}
