import {BottomSheetModalProvider} from '@gorhom/bottom-sheet'
import {type ReactNode, useSyncExternalStore} from 'react'
import {StyleSheet, View} from 'react-native'
import {openSheetCount} from './openSheets'

/** Renders all `BottomSheet`s above its children, which an open sheet hides from TalkBack. */
export function BottomSheetHost({children}: {children: ReactNode}) {
  const isHidden = useSyncExternalStore(openSheetCount.subscribe, openSheetCount.get) > 0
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
