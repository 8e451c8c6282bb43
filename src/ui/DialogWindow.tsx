import type {ReactNode} from 'react'
import {type ModalProps, type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import {ModalWindow} from './ModalWindow'
import {WindowBackdrop} from './WindowBackdrop'

interface DialogWindowProps extends Pick<ModalProps, 'visible' | 'aria-label' | 'animationType'> {
  /** Prevents the user from closing the dialog. */
  locked?: boolean
  onClose: () => void
  /** Style of the container that positions the panel, by default in the center. */
  style?: StyleProp<ViewStyle>
  children: ReactNode
}

/** Shows a panel above the dimmed app. A tap outside the panel closes it. */
export const DialogWindow = ({
  locked = false,
  onClose,
  style,
  children,
  ...window
}: DialogWindowProps) => (
  <ModalWindow
    transparent
    statusBarTranslucent
    navigationBarTranslucent
    animationType="fade"
    {...window}
    onRequestClose={() => {
      if (!locked) onClose()
    }}
  >
    <View style={[styles.container, style]}>
      <WindowBackdrop tint="rgba(17, 24, 39, 0.42)" disabled={locked} onPress={onClose} />
      {children}
    </View>
  </ModalWindow>
)

const styles = StyleSheet.create({
  container: {flex: 1, alignItems: 'center', justifyContent: 'center', padding: 16},
})
