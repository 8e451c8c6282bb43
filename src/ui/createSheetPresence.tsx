import {type ReactNode, useSyncExternalStore} from 'react'
import {StyleSheet, View} from 'react-native'
import {createStore} from '@/platform/createStore'
import {useHiddenBehindSheets} from './openSheets'

/**
 * Works around a bug of @gorhom/bottom-sheet 5.2.14: a sheet that rerenders while it closes is registered
 * again with its host and stays there, invisible but blocking all presses. This container renders nothing
 * once the sheet has closed. Remove it when the package unregisters such sheets.
 */
export function createSheetPresence() {
  const isPresent = createStore(false)
  const presence = {
    setPresent: isPresent.set,
    Container: ({children}: {children?: ReactNode}) => {
      const accessibilityProps = useHiddenBehindSheets(presence)
      return (
        useSyncExternalStore(isPresent.subscribe, isPresent.get, isPresent.get) && (
          <View {...accessibilityProps} collapsable={false} style={styles.container}>
            {children}
          </View>
        )
      )
    },
  }
  return presence
}

const styles = StyleSheet.create({
  container: {...StyleSheet.absoluteFill, pointerEvents: 'box-none'},
})
