/*
 * Draws the windows that an agent's form opens at the bottom of the screen: a menu of actions and
 * a confirmation of deletion. Both put their contents into BottomWindow, which passes visibility,
 * closing and locking on to DialogWindow. None of them remembers whether it is open: the caller
 * passes `visible` and changes it in response to the callbacks.
 */
import Copy from 'lucide-react-native/icons/copy-plus'
import Trash from 'lucide-react-native/icons/trash-2'
import type {ReactNode} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {DialogWindow} from '@/ui/DialogWindow'
import {Button} from '@/ui/kit/Button'
import {useReduceMotion} from '@/ui/loaders/useReduceMotion'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {agentsCopy} from './copy'

interface BottomWindowProps {
  visible: boolean
  title: string
  /**
   * Applies only while reduced motion is off. With it on, a requested 'slide' becomes 'fade'.
   */
  animation?: 'fade' | 'slide'
  /** If true, the user can't close the window. */
  locked?: boolean
  /**
   * Only reports the wish to close. The window stays until the caller sets `visible` to false.
   */
  onClose: () => void
  children: ReactNode
}

/** A dialog at the bottom of the screen. */
export function BottomWindow({
  visible,
  title,
  animation = 'fade',
  locked,
  onClose,
  children,
}: BottomWindowProps) {
  const themed = useThemedStyles(dialogStyles)
  // The card's bottom padding is the larger of this inset and 16: an inset of 34 gives 34, and an
  // inset of 0 gives 16, so the last button never touches the screen's edge.
  const {bottom} = useSafeAreaInsets()
  const isReducedMotion = useReduceMotion()
  return (
    <DialogWindow
      visible={visible}
      aria-label={title}
      animationType={isReducedMotion ? 'fade' : animation}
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

/**
 * Duplicating and deleting don't close the menu by themselves, so their handlers must do that or
 * show another window. The cancel button shares `onClose` with the window.
 */
export function ActionsMenu({visible, onClose, onDelete, onDuplicate}: ActionsMenuProps) {
  const themed = useThemedStyles(dialogStyles)
  const colors = useColors()
  return (
    <BottomWindow visible={visible} title={agentsCopy.actions} onClose={onClose}>
      <Text accessibilityRole="header" style={themed.title}>
        {agentsCopy.actions}
      </Text>
      <Button
        tone="plain"
        icon={Copy}
        iconSize={19}
        ink={colors.ink}
        label={agentsCopy.duplicate}
        onPress={onDuplicate}
        style={styles.row}
        labelStyle={styles.rowLabel}
      />
      <Button
        tone="plain"
        icon={Trash}
        iconSize={19}
        ink={colors.rose}
        label={agentsCopy.remove}
        onPress={onDelete}
        style={styles.row}
        labelStyle={styles.rowLabel}
      />
      <Button
        tone="outline"
        label={agentsCopy.cancel}
        onPress={onClose}
        style={[themed.button, styles.apart]}
        labelStyle={styles.buttonLabel}
      />
    </BottomWindow>
  )
}

interface DeleteConfirmationProps {
  visible: boolean
  /**
   * While true, the window is locked and both buttons are disabled, so a running deletion can be
   * neither dismissed nor confirmed a second time.
   */
  busy: boolean
  onCancel: () => void
  onConfirm: () => void
}

/**
 * While busy, the cancel button keeps its full opacity and only the confirm button fades, to 0.58,
 * and shows the spinner.
 */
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
        <Button
          tone="outline"
          label={agentsCopy.cancel}
          disabled={busy}
          disabledOpacity={1}
          onPress={onCancel}
          style={[themed.button, styles.half]}
          labelStyle={styles.buttonLabel}
        />
        <Button
          label={agentsCopy.deleteConfirm}
          loading={busy}
          spinner="label"
          disabled={busy}
          disabledOpacity={0.58}
          ink={colors.background}
          onPress={onConfirm}
          style={[themed.button, themed.delete, styles.half]}
          labelStyle={styles.buttonLabel}
        />
      </View>
    </BottomWindow>
  )
}

/**
 * Styles that don't depend on the theme. `window` drops the padding and aligns its content to the
 * end, which lets the card sit right at the bottom edge. `half` gives the two confirmation buttons
 * equal shares of their row.
 */
const styles = StyleSheet.create({
  window: {justifyContent: 'flex-end', padding: 0},
  row: {minHeight: 52, paddingHorizontal: 0, justifyContent: 'flex-start', gap: 12},
  rowLabel: {flex: 1, fontSize: 16, fontWeight: '500', textAlign: 'left'},
  apart: {marginTop: 8},
  buttons: {flexDirection: 'row', gap: 10, marginTop: 18},
  half: {flex: 1},
  buttonLabel: {fontSize: 15},
})

/**
 * The card fills a narrow screen but stops growing at 520: it is 400 wide in a window of 400, and
 * 520 in one of 1000. `delete` must come after `button` in a style array, because both set the
 * background and the later one wins.
 */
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
    button: {minHeight: 48, borderRadius: radii.lg, backgroundColor: colors.surface},
    delete: {backgroundColor: colors.rose},
  })
