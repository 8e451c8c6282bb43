import Check from 'lucide-react-native/icons/check'
import Delete from 'lucide-react-native/icons/delete'
import {type ReactNode, useRef} from 'react'
import {type GestureResponderEvent, Platform, Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {LOCK_ACCENT} from '../PillButton'
import {pinCopy} from './pinCopy'

interface PinKeypadProps {
  onDigit: (digit: string) => void
  onBackspace: () => void
  /** Undefined while there is nothing to submit. The key is then empty. */
  onSubmit?: () => void
  filled?: boolean
}

export function PinKeypad({onDigit, onBackspace, onSubmit, filled = false}: PinKeypadProps) {
  const colors = useColors()
  const digitKey = (digit: string) => (
    <Key key={digit} label={digit} filled={filled} onPress={() => onDigit(digit)}>
      <Text style={[styles.digit, {color: colors.ink}]}>{digit}</Text>
    </Key>
  )
  return (
    <View style={styles.keypad}>
      {['123', '456', '789'].map(row => (
        <View key={row} style={styles.row}>
          {Array.from(row, digitKey)}
        </View>
      ))}
      <View style={styles.row}>
        <Key label={pinCopy.delete} filled={filled} onPress={onBackspace}>
          <Delete size={24} color={colors.ink} />
        </Key>
        {digitKey('0')}
        {onSubmit ? (
          <Key label={pinCopy.submit} filled={filled} onPress={onSubmit}>
            <Check size={26} strokeWidth={2.5} color={LOCK_ACCENT} />
          </Key>
        ) : (
          <View style={styles.cell} />
        )}
      </View>
    </View>
  )
}

/** Prevents a mouse click from focusing the key, because Enter would then press it again. */
const keepFocus = Platform.OS === 'web' && {
  onMouseDown: (event: {preventDefault(): void}) => event.preventDefault(),
}

/** Types the digit of the key that is held down. Null once it has been typed or released. */
let typeHeldKey: (() => void) | null = null

/**
 * When typing with both thumbs, the second key is touched before the first is released. React Native turns
 * only the first touch into a press, and browsers neither, so both digits are typed when the second touch
 * starts.
 */
function useOverlappingTouches(onPress: () => void) {
  const isTyped = useRef(false)
  const type = () => {
    isTyped.current = true
    onPress()
  }
  const releaseHeldKey = () => void (typeHeldKey = null)
  return {
    onTouchStart({nativeEvent}: GestureResponderEvent) {
      isTyped.current = false
      if (nativeEvent.touches.length === 1) return void (typeHeldKey = type)
      typeHeldKey?.()
      typeHeldKey = null
      type()
    },
    onTouchEnd: releaseHeldKey,
    onTouchCancel: releaseHeldKey,
    onPress() {
      if (!isTyped.current) onPress()
      isTyped.current = false
    },
  }
}

interface KeyProps {
  label: string
  filled: boolean
  onPress: () => void
  children: ReactNode
}

function Key({label, filled, onPress, children}: KeyProps) {
  const colors = useColors()
  const touches = useOverlappingTouches(onPress)
  return (
    <Pressable
      {...keepFocus}
      {...touches}
      role="button"
      accessibilityLabel={label}
      style={({pressed}) => [
        styles.cell,
        styles.key,
        filled && {backgroundColor: colors.surface, borderColor: colors.border},
        pressed && {backgroundColor: colors.creamStrong},
      ]}
    >
      {children}
    </Pressable>
  )
}

const GAP = 10
const KEY_HEIGHT = 56

/** Also the height of the spinner that replaces the keypad. */
export const KEYPAD_HEIGHT = 4 * KEY_HEIGHT + 3 * GAP

const styles = StyleSheet.create({
  keypad: {width: '100%', maxWidth: 300, alignSelf: 'center', gap: GAP},
  row: {flexDirection: 'row', gap: 14},
  cell: {flex: 1, height: KEY_HEIGHT},
  key: {
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: KEY_HEIGHT / 2,
    borderWidth: 1,
    borderColor: 'transparent',
  },
  digit: {fontSize: 25, lineHeight: 32, fontWeight: '500'},
})
