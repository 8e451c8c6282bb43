import {useEffect, useId, useState, useSyncExternalStore} from 'react'
import {Modal, Pressable, StyleSheet, Text, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {interceptBrowserBack} from './browserBack'
import {createStore} from './createStore'
import {DOUBLE_TAP_MS} from './doubleTap'
import {findCancelButton, showOrQueueAlert} from './alertQueue'
import type {AlertButton, AlertTheme, AlertOptions, ShowAlert} from './types'

interface OpenAlert {
  id: number
  title: string
  message?: string
  buttons: AlertButton[]
  options: AlertOptions
}

const open = createStore<readonly OpenAlert[]>([])
let lastId = 0

export const showAlert: ShowAlert = (title, message, buttons, options = {}) => {
  lastId += 1
  const shown = buttons?.length ? buttons : [{text: 'OK'}]
  const alert = {id: lastId, title, message, buttons: shown, options}
  showOrQueueAlert(() => open.set([...open.get(), alert]))
}

function close(alert: OpenAlert, then?: () => void) {
  // A second press while the dialog closes must not run the action twice.
  const others = open.get().filter(other => other.id !== alert.id)
  if (others.length === open.get().length) return
  open.set(others)
  blockSecondTap()
  then?.()
}

/**
 * Covers the page for a moment, so that the second tap of a double tap doesn't press what is below the
 * closed dialog.
 */
function blockSecondTap() {
  const cover = document.createElement('div')
  cover.style.cssText = 'position: fixed; inset: 0; z-index: 10000'
  cover.addEventListener('mousedown', event => event.preventDefault())
  document.body.append(cover)
  setTimeout(() => cover.remove(), DOUBLE_TAP_MS)
}

/** Handles the back key: dismisses a cancelable alert, else presses the cancel button. */
function goBack(alert: OpenAlert) {
  if (alert.options.cancelable) return close(alert, alert.options.onDismiss)
  const cancelButton = findCancelButton(alert.buttons)
  if (cancelButton) close(alert, cancelButton.onPress)
}

/** Renders all open alerts. Each is its own modal, so a later alert appears above an earlier one. */
export function AlertHost(look: AlertTheme) {
  const alerts = useSyncExternalStore(open.subscribe, open.get)
  return alerts.map(alert => <AlertDialog key={alert.id} alert={alert} look={look} />)
}

function AlertDialog({alert, look}: {alert: OpenAlert; look: AlertTheme}) {
  useEffect(interceptBrowserBack, [])
  const messageId = useId()
  const stacked = alert.buttons.length > 2 || alert.buttons.some(({text}) => text.length > 18)
  const font = {fontFamily: look.fontFamily}
  return (
    // With the modal's own animation, the sheet below would receive key presses until it ends.
    <Modal transparent animationType="none" onRequestClose={() => goBack(alert)}>
      {/* Not a Pressable, which would take the initial focus from the first button. */}
      <Animated.View
        style={[styles.backdrop, fadeIn]}
        onClick={() => alert.options.cancelable && close(alert, alert.options.onDismiss)}
      >
        <View
          role="alertdialog"
          aria-label={alert.title}
          aria-describedby={alert.message ? messageId : undefined}
          style={[styles.card, {backgroundColor: look.background, borderColor: look.border}]}
          onClick={event => event.stopPropagation()}
        >
          <Text style={[styles.title, font, {color: look.ink}]}>{alert.title}</Text>
          {alert.message ? (
            <Text id={messageId} style={[styles.message, font, {color: look.muted}]}>
              {alert.message}
            </Text>
          ) : null}
          <View style={[styles.buttons, stacked && styles.stacked]}>
            {alert.buttons.map((button, at) => (
              <DialogButton
                key={at}
                button={button}
                look={look}
                onPress={() => close(alert, button.onPress)}
              />
            ))}
          </View>
        </View>
      </Animated.View>
    </Modal>
  )
}

function DialogButton({
  button,
  look,
  onPress,
}: {
  button: AlertButton
  look: AlertTheme
  onPress: () => void
}) {
  const [focused, setFocused] = useState(false)
  const color =
    button.style === 'destructive'
      ? look.danger
      : button.style === 'cancel'
        ? look.muted
        : look.accent
  return (
    <Pressable
      role="button"
      onPress={onPress}
      onFocus={() => setFocused(true)}
      onBlur={() => setFocused(false)}
      style={({pressed}) => [
        styles.button,
        {borderColor: focused ? look.border : 'transparent', opacity: pressed ? 0.6 : 1},
      ]}
    >
      <Text style={[styles.buttonText, {color, fontFamily: look.fontFamily}]}>{button.text}</Text>
    </Pressable>
  )
}

const fadeIn = {animationName: {from: {opacity: 0}}, animationDuration: 150} as const

const styles = StyleSheet.create({
  backdrop: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    padding: 24,
    backgroundColor: 'rgba(0, 0, 0, 0.45)',
    cursor: 'auto',
  },
  card: {
    width: '100%',
    maxWidth: 360,
    borderRadius: 20,
    borderWidth: StyleSheet.hairlineWidth,
    padding: 20,
    paddingBottom: 12,
    cursor: 'auto',
  },
  title: {fontSize: 18, lineHeight: 24, fontWeight: '600'},
  message: {fontSize: 15, lineHeight: 21, marginTop: 8},
  buttons: {
    flexDirection: 'row',
    justifyContent: 'flex-end',
    flexWrap: 'wrap',
    marginTop: 16,
    gap: 4,
  },
  // With `flexWrap: 'wrap'`, the column would be only as wide as its longest button.
  stacked: {flexDirection: 'column', flexWrap: 'nowrap', alignItems: 'stretch'},
  button: {
    minHeight: 44,
    paddingHorizontal: 14,
    borderRadius: 12,
    borderWidth: 1,
    alignItems: 'center',
    justifyContent: 'center',
  },
  buttonText: {fontSize: 16, fontWeight: '600'},
})
