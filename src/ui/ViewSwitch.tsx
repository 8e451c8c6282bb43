import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSwitchedFocus} from './useSwitchedFocus'

interface ViewSwitchProps {
  /** Names the view that is open. */
  view: string
  children: ReactNode
}

/** Room for views that take each other's place, as a list and the record opened from it. */
export function ViewSwitch({view, children}: ViewSwitchProps) {
  const place = useSwitchedFocus(view)
  return (
    <View ref={place} style={styles.place}>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({place: {flex: 1, outlineStyle: 'solid', outlineWidth: 0}})
