import type {ReactNode} from 'react'
import {type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import {useFocusOnViewSwitch} from './useFocusOnViewSwitch'

interface ViewSwitchProps {
  /** Key of the current view. */
  view: string
  /** By default, the container fills its parent. */
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/**
 * Container for views that replace each other, such as a list and a record opened from it. Moves the focus
 * to the new view.
 */
export function ViewSwitch({view, style = styles.fill, children}: ViewSwitchProps) {
  const container = useFocusOnViewSwitch(view)
  return (
    <View ref={container} style={[styles.container, style]}>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  container: {outlineStyle: 'solid', outlineWidth: 0},
  fill: {flex: 1},
})
