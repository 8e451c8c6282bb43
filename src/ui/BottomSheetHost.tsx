import {BottomSheetModalProvider} from '@gorhom/bottom-sheet'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useHiddenBehindSheets} from './openSheets'

/** Renders all `BottomSheet`s above its children, which an open sheet hides from TalkBack. */
export const BottomSheetHost = ({children}: {children: ReactNode}) => (
  <BottomSheetModalProvider>
    <View {...useHiddenBehindSheets()} collapsable={false} style={styles.fill}>
      {children}
    </View>
  </BottomSheetModalProvider>
)

const styles = StyleSheet.create({fill: {flex: 1}})
