import {StyleSheet} from 'react-native'
import {Button, type ButtonProps} from '@/ui/kit/Button'

/** Of everything about bookings, in light and dark. */
export const BOOKING_ACCENT = '#D97822'
/** What stands on it. */
export const ON_BOOKING_ACCENT = '#FFFFFF'

export const AccentButton = (
  props: Pick<
    ButtonProps,
    'label' | 'loading' | 'role' | 'accessibilityLabel' | 'testID' | 'onPress'
  >,
) => (
  <Button
    {...props}
    spinner="label"
    disabled={props.loading}
    disabledOpacity={0.6}
    ink={ON_BOOKING_ACCENT}
    style={styles.button}
    labelStyle={styles.label}
  />
)

const styles = StyleSheet.create({
  button: {minHeight: 48, paddingHorizontal: 20, backgroundColor: BOOKING_ACCENT},
  label: {fontSize: 16},
})
