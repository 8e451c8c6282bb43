import {StyleSheet, View} from 'react-native'
import {LOCK_ACCENT} from '../PillButton'
import {useColors} from '@/ui/theme/ThemeProvider'
import {MAX_PIN_LENGTH} from './pinEntry'

/** Shows the number of digits typed, not the digits. */
export function PinDots({count, lockVariant = false}: {count: number; lockVariant?: boolean}) {
  const colors = useColors()
  return (
    <View
      role="progressbar"
      aria-label="PIN"
      aria-valuemin={0}
      aria-valuemax={MAX_PIN_LENGTH}
      aria-valuenow={count}
      style={styles.row}
    >
      {Array.from({length: MAX_PIN_LENGTH}, (_, at) => (
        <View
          key={at}
          style={[
            styles.dot,
            {borderColor: lockVariant ? colors.muted : colors.faint},
            at < count && styles.filled,
          ]}
        />
      ))}
    </View>
  )
}

const styles = StyleSheet.create({
  row: {flexDirection: 'row', justifyContent: 'center', gap: 16},
  dot: {width: 14, height: 14, borderRadius: 7, borderWidth: 1.5},
  filled: {borderColor: LOCK_ACCENT, backgroundColor: LOCK_ACCENT},
})
