import type {LucideIcon} from 'lucide-react-native'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {DialogWindow} from './DialogWindow'
import {Button} from './kit/Button'
import {Text} from './Text'
import {radii, type ThemePalette} from './theme/palettes'
import {useColors, useThemedStyles} from './theme/ThemeProvider'
import {useKeyboardLift} from './useKeyboardLift'

interface ConfirmDialogProps {
  visible: boolean
  icon?: LucideIcon
  tone?: 'rose' | 'amber'
  title: string
  text?: string
  /** Disables all buttons while the action runs. */
  locked: boolean
  cancelLabel: string
  confirmLabel: string
  /** Where the confirm button shows that the action runs, if at all. */
  spinner?: 'icon' | 'label'
  onCancel: () => void
  onConfirm: () => void
  children?: ReactNode
}

/** A centered card with a question and two buttons. */
export function ConfirmDialog({
  visible,
  icon: Icon,
  tone = 'amber',
  title,
  text,
  locked,
  cancelLabel,
  confirmLabel,
  spinner,
  onCancel,
  onConfirm,
  children,
}: ConfirmDialogProps) {
  const styles = useThemedStyles(dialogStyles)
  const colors = useColors()
  const lift = useKeyboardLift()
  const confirm =
    tone === 'rose'
      ? {fill: colors.rose, ink: colors.background}
      : {fill: colors.selectedFill, ink: colors.selectedInk}
  return (
    <DialogWindow
      visible={visible}
      locked={locked}
      onClose={onCancel}
      style={{paddingBottom: 16 + lift}}
    >
      <View role={children ? 'dialog' : 'alertdialog'} aria-label={title} style={styles.card}>
        {Icon && (
          <View style={[styles.icon, {backgroundColor: colors[`${tone}Soft`]}]}>
            <Icon size={22} strokeWidth={1.9} color={colors[tone]} />
          </View>
        )}
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        {text !== undefined && <Text style={styles.text}>{text}</Text>}
        {children}
        <View style={styles.buttons}>
          <Button
            tone="outline"
            label={cancelLabel}
            disabled={locked}
            disabledOpacity={1}
            onPress={onCancel}
            style={styles.button}
          />
          <Button
            label={confirmLabel}
            ink={confirm.ink}
            loading={locked && spinner !== undefined}
            spinner={spinner}
            disabled={locked}
            disabledOpacity={1}
            onPress={onConfirm}
            style={[styles.button, {borderColor: confirm.fill, backgroundColor: confirm.fill}]}
          />
        </View>
      </View>
    </DialogWindow>
  )
}

const dialogStyles = (colors: ThemePalette) =>
  StyleSheet.create({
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
    },
    title: {fontSize: 19, lineHeight: 25, fontWeight: '700', color: colors.ink},
    text: {marginTop: 6, fontSize: 14, lineHeight: 20, color: colors.muted},
    buttons: {flexDirection: 'row', gap: 10, marginTop: 20},
    button: {
      flex: 1,
      paddingHorizontal: 8,
      borderWidth: 1,
      backgroundColor: colors.surface,
    },
  })
