/*
 * Renders the form that sets, changes or removes a PIN, one step at a time. Keys and the dismiss
 * button become events for `send`, and the resulting `form` determines the heading, dots, error
 * and busy state. The steps themselves are decided in `pinEntry`, so this component only maps
 * state to texts and controls.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {PinSetupMode} from '../types'
import {pinCopy} from './pinCopy'
import {needsCurrentPin, canReauthenticate, getPinFormHeading} from './pinEntry'
import {PinEntryPanel} from './PinEntryPanel'
import {usePinForm} from './usePinForm'

export interface PinSetupFormProps {
  /** `currentPin` is set only when changing the PIN. When removing it, `pin` is the current PIN. */
  onSetPin: (pin: string, currentPin?: string) => Promise<void>
  onDismiss: () => Promise<void>
  /**
   * Without it, the link for signing in again isn't shown, whatever the state of the form.
   */
  onReauthenticate?: () => void
  mode?: PinSetupMode
  /** Set inside another page, which has its own margins. */
  embedded?: boolean
}

export function PinSetupForm({
  onSetPin,
  onDismiss,
  onReauthenticate,
  mode = 'setup',
  embedded = false,
}: PinSetupFormProps) {
  const themed = useThemedStyles(formStyles)
  const {form, send} = usePinForm({mode, onSetPin, onDismiss})
  // True while the PIN is being saved and also while the form is being dismissed. The reducer
  // ignores keys during that time as well.
  const busy = form.request !== null
  // Keyed by step, not by mode. Changing a PIN goes through `current`, `setup` and `confirm`,
  // while `reset` has no texts of its own and starts at `setup`.
  const headings = {
    disable: [pinCopy.disableTitle, pinCopy.disableBody],
    current: [pinCopy.currentTitle, pinCopy.currentBody],
    confirm: [pinCopy.confirmTitle, pinCopy.confirmBody],
    setup: [pinCopy.setupTitle, pinCopy.setupBody],
  } as const
  // After a mismatch `newPin` is empty again, so the heading returns from `confirm` to `setup`
  // while the error is shown.
  const [title, body] = headings[getPinFormHeading(form)]
  return (
    <View testID="pin-setup-form" style={[styles.form, !embedded && styles.inSheet]}>
      <PinEntryPanel
        title={title}
        body={body}
        bodyLines={embedded ? 2 : 3}
        entry={form.entry}
        error={form.error && pinCopy[form.error]}
        busy={busy}
        onDigit={digit => send({type: 'digit', digit})}
        onBackspace={() => send({type: 'delete'})}
        onSubmit={() => send({type: 'submit'})}
      />
      {onReauthenticate && canReauthenticate(form) ? (
        <Pressable role="button" disabled={busy} onPress={onReauthenticate} style={styles.button}>
          <Text style={themed.link}>
            {needsCurrentPin(form) && !form.error ? pinCopy.forgot : pinCopy.reauthenticate}
          </Text>
        </Pressable>
      ) : null}
      <Pressable
        role="button"
        disabled={busy}
        onPress={() => send({type: 'dismiss'})}
        style={styles.button}
      >
        <Text style={[themed.dismiss, busy && styles.faded]}>{pinCopy.notNow}</Text>
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  form: {width: '100%', maxWidth: 430, alignSelf: 'center'},
  inSheet: {paddingTop: 24, paddingHorizontal: 24},
  button: {minHeight: 44, paddingHorizontal: 16, alignSelf: 'center', justifyContent: 'center'},
  faded: {opacity: 0.5},
})

/**
 * Only styles that depend on the palette are here; the layout in `styles` is created once.
 */
const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    link: {fontSize: 15, fontWeight: '600', color: colors.ink, textDecorationLine: 'underline'},
    dismiss: {fontSize: 15, fontWeight: '600', color: colors.muted},
  })
