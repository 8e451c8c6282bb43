import {ActivityIndicator, Pressable, type StyleProp, type ViewStyle} from 'react-native'
import {Text} from '../Text'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {Ionicon, type IoniconName} from './Ionicon'
import {kitStyles} from './kitStyles'

export type ButtonVariant = 'dark' | 'soft' | 'outline' | 'danger'

interface PrimaryButtonProps {
  label: string
  onPress: () => void
  icon?: IoniconName
  variant?: ButtonVariant
  small?: boolean
  disabled?: boolean
  /** A spinner takes the icon's place and presses do nothing. */
  loading?: boolean
  /** Where the label alone doesn't say what happens. */
  accessibilityLabel?: string
  accessibilityHint?: string
  style?: StyleProp<ViewStyle>
  testID?: string
}

export function PrimaryButton({
  label,
  onPress,
  icon,
  variant = 'dark',
  small = false,
  disabled = false,
  loading = false,
  style,
  ...rest
}: PrimaryButtonProps) {
  const styles = useThemedStyles(kitStyles)
  const colors = useColors()
  const iconColor = variant === 'dark' ? colors.selectedInk : colors.ink
  return (
    <Pressable
      {...rest}
      accessibilityRole="button"
      aria-busy={loading}
      disabled={disabled || loading}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        pressed && {opacity: 0.78},
        small && styles.buttonSmall,
        variant === 'soft' && styles.buttonSoft,
        variant === 'outline' && styles.buttonOutline,
        variant === 'danger' && styles.buttonDanger,
        disabled && styles.buttonDisabled,
        style,
      ]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={iconColor} />
      ) : (
        icon && <Ionicon name={icon} size={small ? 14 : 17} color={iconColor} />
      )}
      <Text
        style={[
          styles.buttonLabel,
          small && styles.buttonLabelSmall,
          variant !== 'dark' && styles.buttonLabelInk,
          variant === 'danger' && styles.buttonLabelDanger,
        ]}
      >
        {label}
      </Text>
    </Pressable>
  )
}
