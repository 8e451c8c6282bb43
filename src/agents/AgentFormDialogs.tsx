import Copy from 'lucide-react-native/icons/copy-plus'
import Trash from 'lucide-react-native/icons/trash-2'
import type {ReactNode} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {DialogWindow} from '@/ui/DialogWindow'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {agentsCopy} from './agentsCopy'

interface BottomWindowProps {
  visible: boolean
  title: string
  animation?: 'fade' | 'slide'
  /** Nothing the user does closes it. */
  locked?: boolean
  onClose: () => void
  children: ReactNode
}

/** A small window that stands at the bottom edge. */
export function BottomWindow({
  visible,
  title,
  animation = 'fade',
  locked,
  onClose,
  children,
}: BottomWindowProps) {
  const themed = useThemedStyles(dialogStyles)
  const {bottom} = useSafeAreaInsets()
  const isCalm = useReduceMotion()
  return (
    <DialogWindow
      visible={visible}
      aria-label={title}
      animationType={isCalm ? 'fade' : animation}
      locked={locked}
      onClose={onClose}
      style={styles.window}
    >
      <View style={[themed.card, {paddingBottom: Math.max(bottom, 16)}]}>{children}</View>
    </DialogWindow>
  )
}

interface ActionsMenuProps {
  visible: boolean
  onClose: () => void
  onDelete: () => void
  onDuplicate: () => void
}

export function ActionsMenu({visible, onClose, onDelete, onDuplicate}: ActionsMenuProps) {
  const themed = useThemedStyles(dialogStyles)
  const colors = useColors()
  return (
    <BottomWindow visible={visible} title={agentsCopy.actions} onClose={onClose}>
      <Text accessibilityRole="header" style={themed.title}>
        {agentsCopy.actions}
      </Text>
      <Pressable
        accessibilityRole="button"
        onPress={onDuplicate}
        style={({pressed}) => [styles.row, pressed && styles.pressed]}
      >
        <Copy size={19} color={colors.ink} />
        <Text style={themed.rowLabel}>{agentsCopy.duplicate}</Text>
      </Pressable>
      <Pressable
        accessibilityRole="button"
        onPress={onDelete}
        style={({pressed}) => [styles.row, pressed && styles.pressed]}
      >
        <Trash size={19} color={colors.rose} />
        <Text style={[themed.rowLabel, {color: colors.rose}]}>{agentsCopy.remove}</Text>
      </Pressable>
      <Pressable
        accessibilityRole="button"
        onPress={onClose}
        style={({pressed}) => [themed.button, styles.apart, pressed && styles.pressed]}
      >
        <Text style={themed.buttonLabel}>{agentsCopy.cancel}</Text>
      </Pressable>
    </BottomWindow>
  )
}

interface DeleteConfirmationProps {
  visible: boolean
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}

export function DeleteConfirmation({visible, busy, onCancel, onConfirm}: DeleteConfirmationProps) {
  const themed = useThemedStyles(dialogStyles)
  const colors = useColors()
  return (
    <BottomWindow visible={visible} title={agentsCopy.deleteTitle} locked={busy} onClose={onCancel}>
      <Text accessibilityRole="header" style={themed.title}>
        {agentsCopy.deleteTitle}
      </Text>
      <Text style={themed.body}>{agentsCopy.deleteBody}</Text>
      <View style={styles.buttons}>
        <Pressable
          accessibilityRole="button"
          disabled={busy}
          onPress={onCancel}
          style={({pressed}) => [themed.button, styles.half, pressed && styles.pressed]}
        >
          <Text style={themed.buttonLabel}>{agentsCopy.cancel}</Text>
        </Pressable>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={agentsCopy.deleteConfirm}
          aria-busy={busy}
          disabled={busy}
          onPress={onConfirm}
          style={({pressed}) => [
            themed.button,
            themed.delete,
            styles.half,
            busy && styles.busy,
            pressed && styles.pressed,
          ]}
        >
          {busy ? (
            <ActivityIndicator size="small" color={colors.background} />
          ) : (
            <Text style={[themed.buttonLabel, {color: colors.background}]}>
              {agentsCopy.deleteConfirm}
            </Text>
          )}
        </Pressable>
      </View>
    </BottomWindow>
  )
}

const styles = StyleSheet.create({
  window: {justifyContent: 'flex-end', padding: 0},
  row: {minHeight: 52, flexDirection: 'row', alignItems: 'center', gap: 12},
  apart: {marginTop: 8},
  buttons: {flexDirection: 'row', gap: 10, marginTop: 18},
  half: {flex: 1},
  busy: {opacity: 0.58},
  pressed: {opacity: 0.72},
})

const dialogStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      width: '100%',
      maxWidth: 520,
      paddingTop: 20,
      paddingHorizontal: 20,
      borderTopLeftRadius: 28,
      borderTopRightRadius: 28,
      backgroundColor: colors.background,
    },
    title: {marginBottom: 6, fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    body: {fontSize: 14, lineHeight: 20, color: colors.muted},
    rowLabel: {flex: 1, fontSize: 16, fontWeight: '500', color: colors.ink},
    button: {
      minHeight: 48,
      paddingHorizontal: 12,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.surface,
    },
    delete: {borderColor: colors.rose, backgroundColor: colors.rose},
    buttonLabel: {fontSize: 15, fontWeight: '600', textAlign: 'center', color: colors.ink},
  })
