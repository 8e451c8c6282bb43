import {StyleSheet} from 'react-native'
import {Button, type ButtonProps} from '@/ui/kit/Button'

/** Accent color of all booking screens, the same in light and dark mode. */
export const BOOKING_ACCENT = '#D97822'
/** Color of text and icons on the accent color. */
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
