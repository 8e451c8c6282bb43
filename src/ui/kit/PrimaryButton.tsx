/*
 * Wraps Button with a fixed set of variants and a small size. Only "dark" is renamed, to the tone
 * "filled"; the others pass through. The size decides icon and label style, but the caller's style
 * overrides the rest.
 */
import {StyleSheet} from 'react-native'
import {Button, type ButtonProps} from './Button'

type ButtonVariant = 'dark' | 'soft' | 'outline' | 'danger'

interface PrimaryButtonProps extends Omit<ButtonProps, 'tone'> {
  variant?: ButtonVariant
  small?: boolean
}

/** The app's standard button. */
export const PrimaryButton = ({
  variant = 'dark',
  small = false,
  style,
  ...rest
}: PrimaryButtonProps) => (
  <Button
    {...rest}
    tone={variant === 'dark' ? 'filled' : variant}
    iconSize={small ? 14 : 17}
    labelStyle={small && styles.smallLabel}
    style={[small && styles.small, style]}
  />
)

const styles = StyleSheet.create({
  small: {minHeight: 34, paddingHorizontal: 12, borderRadius: 11},
  smallLabel: {fontSize: 12},
})
