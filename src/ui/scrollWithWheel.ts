import type {ComponentRef} from 'react'
import type {ScrollView} from 'react-native'

/** Phones have no mouse wheel. */
export const scrollWithWheel = (_row: ComponentRef<typeof ScrollView>) => () => {}
