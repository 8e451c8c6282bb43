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
  /** The text keeps the height of so many, so that a longer one doesn't move the keypad. */
  bodyLines?: number
  entry: string
  error: string | null
  /** Changes with each try, so that the same error is announced again. */
  attempt?: number
  busy: boolean
  /** On the lock screen, over its picture. */
  onLock?: boolean
  onDigit: (digit: string) => void
  onBackspace: () => void
  onSubmit: () => void
}

/** On a phone that lies on its side, the dots and errors stand beside the keys, or nobody would see them. */
const LYING_HEIGHT = 500
const BODY_LINE = 20
const ERROR_LINE = 19

/** Where digits are typed: what for, how many there are, what went wrong, and the keys. */
export function PinEntryPanel(props: PinPadProps) {
  const {title, body, entry, error, busy, onLock = false} = props
  const styles = useThemedStyles(padStyles)
  const colors = useColors()
  const {height, fontScale} = useWindowDimensions()
  const isLying = height < LYING_HEIGHT
  usePinKeyboardInput(props)
  return (
    <View style={isLying && styles.sideBySide}>
      <View style={isLying && styles.side}>
        <View style={styles.badge}>
          <Lock size={22} color={LOCK_ACCENT} />
        </View>
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
        <Text style={[styles.body, {minHeight: BODY_LINE * (props.bodyLines ?? 1)}]}>{body}</Text>
        <PinDots count={entry.length} lockVariant={onLock} />
        <View
          accessibilityLiveRegion="polite"
          style={[styles.errorPlace, {minHeight: 2 * ERROR_LINE * fontScale}]}
        >
          {error === null ? null : (
            <Text key={props.attempt} style={styles.error}>
              {error}
            </Text>
          )}
        </View>
      </View>
      <View style={isLying && styles.side}>
        {busy ? (
          <View style={styles.keypadPlace}>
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
      lineHeight: BODY_LINE,
      textAlign: 'center',
      color: colors.muted,
    },
    errorPlace: {marginVertical: 8, justifyContent: 'center'},
    error: {fontSize: 14, lineHeight: ERROR_LINE, textAlign: 'center', color: colors.rose},
    keypadPlace: {height: KEYPAD_HEIGHT, alignItems: 'center', justifyContent: 'center'},
  })
