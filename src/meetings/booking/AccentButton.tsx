import {ActivityIndicator, Pressable, type PressableProps, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'

/** Of everything about bookings, in light and dark. */
export const BOOKING_ACCENT = '#D97822'
/** What stands on it. */
export const ON_BOOKING_ACCENT = '#FFFFFF'

interface AccentButtonProps extends Pick<PressableProps, 'role' | 'accessibilityLabel' | 'testID'> {
  label: string
  /** A spinner stands in place of the label, and presses do nothing. */
  loading?: boolean
  onPress: () => void
}

export const AccentButton = ({
  label,
  loading = false,
  role = 'button',
  accessibilityLabel = label,
  testID,
  onPress,
}: AccentButtonProps) => (
  <Pressable
    role={role}
    accessibilityLabel={accessibilityLabel}
    aria-busy={loading}
    disabled={loading}
    testID={testID}
    onPress={onPress}
    style={({pressed}) => [styles.button, pressed && styles.pressed, loading && styles.loading]}
  >
    {loading ? (
      <ActivityIndicator size="small" color={ON_BOOKING_ACCENT} />
    ) : (
      <Text style={styles.label}>{label}</Text>
    )}
  </Pressable>
)

const styles = StyleSheet.create({
  button: {
    minHeight: 48,
    paddingVertical: 6,
    paddingHorizontal: 20,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 14,
    backgroundColor: BOOKING_ACCENT,
  },
  pressed: {opacity: 0.82},
  loading: {opacity: 0.6},
  label: {fontSize: 16, fontWeight: '600', textAlign: 'center', color: ON_BOOKING_ACCENT},
})
