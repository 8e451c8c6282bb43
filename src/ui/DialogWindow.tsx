import type {ReactNode} from 'react'
import {type ModalProps, type StyleProp, StyleSheet, View, type ViewStyle} from 'react-native'
import {ModalWindow} from './ModalWindow'
import {WindowBackdrop} from './WindowBackdrop'

interface DialogWindowProps extends Pick<ModalProps, 'visible' | 'aria-label' | 'animationType'> {
  /** Nothing the user does closes it. */
  locked?: boolean
  onClose: () => void
  /** Of the room in which the panel stands, by itself in the middle. */
  style?: StyleProp<ViewStyle>
  /** The panel. */
  children: ReactNode
}

/** Dims the app below a panel, and closes with a tap beside it. */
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
    <View style={[styles.room, style]}>
      <WindowBackdrop tint="rgba(17, 24, 39, 0.42)" disabled={locked} onPress={onClose} />
      {children}
    </View>
  </ModalWindow>
)

const styles = StyleSheet.create({
  room: {flex: 1, alignItems: 'center', justifyContent: 'center', padding: 16},
})
