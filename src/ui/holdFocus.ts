import type {ComponentRef} from 'react'
import type {View} from 'react-native'

/** On the phone the screen reader finds an opened sheet by itself. */
export const holdFocus = (_inside: ComponentRef<typeof View>) => () => {}

export const takeFocus = holdFocus

export const nameDialog = (_inside: ComponentRef<typeof View>, _title?: string) => {}

export const holdInPlace = (_inside: ComponentRef<typeof View>) => {}
