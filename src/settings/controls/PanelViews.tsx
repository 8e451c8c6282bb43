import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSwitchedFocus} from '@/ui/useSwitchedFocus'

/** Room in a panel for its list and what a row of it opens, one at a time. */
export function PanelViews({view, children}: {view: string; children: ReactNode}) {
  const place = useSwitchedFocus(view)
  return (
    <View ref={place} style={styles.views}>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  views: {gap: 18, outlineStyle: 'solid', outlineWidth: 0},
})
