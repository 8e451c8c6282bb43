import type {ComponentRef} from 'react'
import type {ScrollView} from 'react-native'

/** Phones have no mouse wheel, and Android scrolls to the focused view by itself. */
export const enableRowScrolling = (_row: ComponentRef<typeof ScrollView>) => () => {}
