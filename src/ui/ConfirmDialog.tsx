import type {LucideIcon} from 'lucide-react-native'
import type {ReactNode} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {DialogWindow} from './DialogWindow'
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
  /** Work goes on: nothing here responds any more. */
  locked: boolean
  cancelLabel: string
  confirmLabel: string
  /** A spinner beside the confirming button's label, or in its place. */
  spinner?: 'beside' | 'instead'
  onCancel: () => void
  onConfirm: () => void
  children?: ReactNode
}

/** A card in the middle of the screen that asks one thing. */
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
  const isSpinning = locked && spinner !== undefined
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
          <Pressable
            accessibilityRole="button"
            disabled={locked}
            onPress={onCancel}
            style={({pressed}) => [styles.button, pressed && styles.pressed]}
          >
            <Text style={styles.label}>{cancelLabel}</Text>
          </Pressable>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={confirmLabel}
            aria-busy={locked}
            disabled={locked}
            onPress={onConfirm}
            style={({pressed}) => [
              styles.button,
              {borderColor: confirm.fill, backgroundColor: confirm.fill},
              pressed && styles.pressed,
            ]}
          >
            {isSpinning && <ActivityIndicator size="small" color={confirm.ink} />}
            {!(isSpinning && spinner === 'instead') && (
              <Text style={[styles.label, {color: confirm.ink}]}>{confirmLabel}</Text>
            )}
          </Pressable>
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
      minHeight: 46,
      paddingHorizontal: 8,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      borderWidth: 1,
      borderColor: colors.border,
      borderRadius: 14,
      backgroundColor: colors.surface,
    },
    pressed: {opacity: 0.78},
    label: {
      flexShrink: 1,
      fontSize: 14,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
  })
