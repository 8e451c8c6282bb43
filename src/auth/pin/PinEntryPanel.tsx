/*
 * Draws the shared panel for typing a PIN: heading and text, dots, error area and keypad. It keeps
 * no entry of its own. The parent passes `entry`, `error` and `busy` down, key presses go back up
 * through the callbacks, and the parent's next render shows the result. The whole props object
 * also goes to `usePinKeyboardInput`. Space is reserved for the text, the error and the spinner,
 * so that the keypad stays in place.
 */
import Lock from 'lucide-react-native/icons/lock'
import {ActivityIndicator, StyleSheet, useWindowDimensions, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {LOCK_ACCENT} from '../PillButton'
import {PinDots} from './PinDots'
import {canSubmitEntry} from './pinEntry'
import {KEYPAD_HEIGHT, PinKeypad} from './PinKeypad'
import {usePinKeyboardInput} from './usePinKeyboardInput'

interface PinPadProps {
  title: string
  body: string
  /** Minimum number of lines of `body`, so that a longer text doesn't move the keypad. */
  bodyLines?: number
  /**
   * Only the length is used here, for the dots and to decide whether the submit key is offered.
   */
  entry: string
  error: string | null
  /** Number of failed attempts. Changing it makes screen readers announce the same error again. */
  attempt?: number
  /**
   * While true, a spinner of the same height replaces the keypad, 4 * 56 + 3 * 10 = 254.
   */
  busy: boolean
  /** Set on the lock screen, which has a background picture. */
  onLock?: boolean
  onDigit: (digit: string) => void
  onBackspace: () => void
  /**
   * Reaches the keypad only while `canSubmitEntry` holds, that is with 4 or 5 digits.
   */
  onSubmit: () => void
}

/**
 * Below this window height (a phone in landscape), dots and errors are beside the keypad. Otherwise they
 * would be off screen.
 */
const MIN_PORTRAIT_HEIGHT = 500
const BODY_LINE_HEIGHT = 20
/**
 * Two lines are reserved even without an error, scaled with the user's font size: at a `fontScale`
 * of 1.5 that is 2 * 19 * 1.5 = 57.
 */
const ERROR_LINE_HEIGHT = 19

/** Title, text, entered digits, error and keypad. */
export function PinEntryPanel(props: PinPadProps) {
  // `attempt` is read from `props` below, as the key of the error text. A new key remounts that
  // text inside the live region even if the message is the same.
  const {title, body, entry, error, busy, onLock = false} = props
  const styles = useThemedStyles(padStyles)
  const colors = useColors()
  const {height, fontScale} = useWindowDimensions()
  // Only the height counts, so a short browser window also gets the two columns. At exactly 500
  // the parts are still stacked.
  const isLandscape = height < MIN_PORTRAIT_HEIGHT
  usePinKeyboardInput(props)
  return (
    <View style={isLandscape && styles.sideBySide}>
      <View style={isLandscape && styles.side}>
        <View style={styles.badge}>
          <Lock size={22} color={LOCK_ACCENT} />
        </View>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <Text style={[styles.body, {minHeight: BODY_LINE_HEIGHT * (props.bodyLines ?? 1)}]}>
          {body}
        </Text>
        <PinDots count={entry.length} lockVariant={onLock} />
        <View
          accessibilityLiveRegion="polite"
          style={[styles.errorArea, {minHeight: 2 * ERROR_LINE_HEIGHT * fontScale}]}
        >
          {error === null ? null : (
            <Text key={props.attempt} style={styles.error}>
              {error}
            </Text>
          )}
        </View>
      </View>
      <View style={isLandscape && styles.side}>
        {busy ? (
          <View style={styles.keypadArea}>
            <ActivityIndicator size="large" color={colors.muted} />
          </View>
        ) : (
          <PinKeypad
            filled={onLock}
            onDigit={props.onDigit}
            onBackspace={props.onBackspace}
            onSubmit={canSubmitEntry(entry) ? props.onSubmit : undefined}
          />
        )}
      </View>
    </View>
  )
}

const padStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    sideBySide: {flexDirection: 'row', alignItems: 'center', gap: 16},
    side: {flex: 1},
    badge: {
      width: 48,
      height: 48,
      marginBottom: 10,
      alignSelf: 'center',
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: 24,
      backgroundColor: colors.amberSoft,
    },
    title: {
      fontSize: 22,
      lineHeight: 28,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    body: {
      marginTop: 6,
      marginBottom: 18,
      fontSize: 15,
      lineHeight: BODY_LINE_HEIGHT,
      textAlign: 'center',
      color: colors.muted,
    },
    errorArea: {marginVertical: 8, justifyContent: 'center'},
    error: {fontSize: 14, lineHeight: ERROR_LINE_HEIGHT, textAlign: 'center', color: colors.rose},
    keypadArea: {height: KEYPAD_HEIGHT, alignItems: 'center', justifyContent: 'center'},
  })
