import type {ReactNode} from 'react'
import {type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import {useFocusOnViewSwitch} from './useFocusOnViewSwitch'

interface ViewSwitchProps {
  /** Names the view that is open. */
  view: string
  /** It fills its place unless this says otherwise. */
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/** Room for views that take each other's place, as a list and the record opened from it. */
export function ViewSwitch({view, style = styles.fill, children}: ViewSwitchProps) {
  const place = useFocusOnViewSwitch(view)
  return (
    <View ref={place} style={[styles.place, style]}>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  place: {outlineStyle: 'solid', outlineWidth: 0},
  fill: {flex: 1},
})
