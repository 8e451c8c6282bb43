import {BottomSheetModalProvider} from '@gorhom/bottom-sheet'
import {type ReactNode, useSyncExternalStore} from 'react'
import {Platform, StyleSheet, View} from 'react-native'
import {openSheetCount} from './openSheets'

/**
 * Renders all `BottomSheet`s above its children, which an open sheet hides from TalkBack. In browsers, sheets keep the
 * focus themselves and return it to the app when they close.
 */
export function BottomSheetHost({children}: {children: ReactNode}) {
  const count = useSyncExternalStore(openSheetCount.subscribe, openSheetCount.get)
  const isHidden = count > 0 && Platform.OS !== 'web'
  return (
    <BottomSheetModalProvider>
      <View
        collapsable={false}
        importantForAccessibility={isHidden ? 'no-hide-descendants' : 'auto'}
        style={styles.fill}
      >
        {children}
      </View>
    </BottomSheetModalProvider>
  )
}

const styles = StyleSheet.create({fill: {flex: 1}})
