import type {ReactNode} from 'react'
import {Modal, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useModalFocus} from '@/ui/useModalFocus'
import {WindowBackdrop} from '@/ui/WindowBackdrop'

interface LockSheetProps {
  /** Accessible name of the window. */
  title: string
  maxWidth: number
  /** Called on a tap outside the sheet and by the back key. */
  onClose: () => void
  children: ReactNode
  testID?: string
  scrollTestID?: string
}

/**
 * The sheet for setting up a PIN or biometric unlock. Render it only while it is open: a newly mounted
 * window is above all windows opened earlier.
 */
export function LockSheet({
  title,
  maxWidth,
  onClose,
  children,
  testID,
  scrollTestID,
}: LockSheetProps) {
  const themed = useThemedStyles(sheetStyles)
  const insets = useSafeAreaInsets()
  const window = useModalFocus()
  return (
    <Modal
      aria-label={title}
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={onClose}
    >
      {/* Takes the initial keyboard focus, so Tab moves to the first control and Enter presses nothing. */}
      <View ref={window} tabIndex={-1} style={[styles.window, {paddingTop: insets.top + 12}]}>
        <WindowBackdrop tint="rgba(17, 24, 39, 0.42)" onPress={onClose} />
        <View testID={testID} style={[themed.panel, {maxWidth}]}>
          <ScrollView
            testID={scrollTestID}
            bounces={false}
            keyboardShouldPersistTaps="handled"
            showsVerticalScrollIndicator={false}
            style={styles.scroll}
            contentContainerStyle={{paddingBottom: insets.bottom + 16}}
          >
            {children}
          </ScrollView>
        </View>
      </View>
    </Modal>
  )
}

const styles = StyleSheet.create({
  window: {
    flex: 1,
    justifyContent: 'flex-end',
    alignItems: 'center',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  // As high as its content, up to the height of the window.
  scroll: {flexGrow: 0},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      width: '100%',
      flexShrink: 1,
      borderTopLeftRadius: 28,
      borderTopRightRadius: 28,
      backgroundColor: colors.background,
      overflow: 'hidden',
    },
  })
