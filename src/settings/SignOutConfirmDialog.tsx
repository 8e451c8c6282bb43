import LogOut from 'lucide-react-native/icons/log-out'
import {Modal, Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {settingsCopy} from './copy'

interface SignOutConfirmDialogProps {
  visible: boolean
  /** The sign-out runs: nothing here responds any more. */
  isLoading: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function SignOutConfirmDialog({
  visible,
  isLoading,
  onCancel,
  onConfirm,
}: SignOutConfirmDialogProps) {
  const styles = useThemedStyles(dialogStyles)
  const colors = useColors()
  const {dialogs} = settingsCopy
  return (
    <Modal
      visible={visible}
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      animationType="fade"
      onRequestClose={() => {
        if (!isLoading) onCancel()
      }}
    >
      <View style={styles.window}>
        <WindowBackdrop tint="rgba(17, 24, 39, 0.42)" disabled={isLoading} onPress={onCancel} />
        <View role="alertdialog" aria-label={dialogs.signOutTitle} style={styles.card}>
          <View style={styles.icon}>
            <LogOut size={20} strokeWidth={1.9} color={colors.rose} />
          </View>
          <Text accessibilityRole="header" style={styles.title}>
            {dialogs.signOutTitle}
          </Text>
          <Text style={styles.description}>{dialogs.signOutDescription}</Text>
          <View style={styles.buttons}>
            <Pressable
              accessibilityRole="button"
              disabled={isLoading}
              onPress={onCancel}
              style={({pressed}) => [styles.button, pressed && styles.pressed]}
            >
              <Text style={styles.label}>{dialogs.signOutCancel}</Text>
            </Pressable>
            <Pressable
              accessibilityRole="button"
              aria-busy={isLoading}
              disabled={isLoading}
              onPress={onConfirm}
              style={({pressed}) => [styles.button, styles.confirm, pressed && styles.pressed]}
            >
              <Text style={[styles.label, styles.confirmLabel]}>
                {isLoading ? dialogs.signOutLoading : dialogs.signOutConfirm}
              </Text>
            </Pressable>
          </View>
        </View>
      </View>
    </Modal>
  )
}

const dialogStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    window: {flex: 1, alignItems: 'center', justifyContent: 'center', padding: 24},
    card: {
      width: '100%',
      maxWidth: 360,
      padding: 20,
      borderRadius: radii.xl,
      borderWidth: StyleSheet.hairlineWidth,
      borderColor: colors.border,
      backgroundColor: colors.background,
    },
    icon: {
      width: 42,
      height: 42,
      marginBottom: 14,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 14,
      backgroundColor: colors.roseSoft,
    },
    title: {fontSize: 19, lineHeight: 25, fontWeight: '700', color: colors.ink},
    description: {marginTop: 6, fontSize: 14, lineHeight: 20, color: colors.muted},
    buttons: {flexDirection: 'row', gap: 10, marginTop: 20},
    button: {
      flex: 1,
      minHeight: 46,
      paddingHorizontal: 8,
      alignItems: 'center',
      justifyContent: 'center',
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: 14,
      backgroundColor: colors.surface,
    },
    confirm: {borderColor: colors.rose, backgroundColor: colors.rose},
    pressed: {opacity: 0.78},
    label: {fontSize: 14, fontWeight: '600', textAlign: 'center', color: colors.ink},
    confirmLabel: {color: colors.background},
  })
