import Send from 'lucide-react-native/icons/send'
import type {ComponentType} from 'react'
import {ActivityIndicator, Pressable, StyleSheet} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SecondaryButtonProps {
  label: string
  disabled?: boolean
  onPress: () => void
  testID?: string
}

interface PrimaryButtonProps extends SecondaryButtonProps {
  /** A spinner takes the icon's place; whoever shows it disables the button too. */
  loading?: boolean
  icon?: ComponentType<{size: number; color: string}>
}

/** The one thing to do in a sheet's footer. */
export function PrimaryButton({
  label,
  disabled = false,
  loading = false,
  icon: Icon = Send,
  onPress,
  testID,
}: PrimaryButtonProps) {
  const styles = useThemedStyles(buttonStyles)
  const {selectedInk} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      aria-busy={loading}
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({pressed}) => [styles.filled, disabled && styles.disabled, pressed && styles.pressed]}
    >
      {loading ? (
        <ActivityIndicator size="small" color={selectedInk} />
      ) : (
        <Icon size={17} color={selectedInk} />
      )}
      <Text style={styles.filledLabel}>{label}</Text>
    </Pressable>
  )
}

/** What else can be done there. */
export function SecondaryButton({label, disabled = false, onPress, testID}: SecondaryButtonProps) {
  const styles = useThemedStyles(buttonStyles)
  return (
    <Pressable
      accessibilityRole="button"
      disabled={disabled}
      onPress={onPress}
      testID={testID}
      style={({pressed}) => [styles.plain, disabled && styles.disabled, pressed && styles.pressed]}
    >
      <Text style={styles.plainLabel}>{label}</Text>
    </Pressable>
  )
}

const buttonStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    filled: {
      minHeight: 48,
      paddingHorizontal: 16,
      paddingVertical: 8,
      borderRadius: 16,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 8,
      backgroundColor: colors.selectedFill,
    },
    filledLabel: {
      flexShrink: 1,
      fontSize: 15,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.selectedInk,
    },
    plain: {minHeight: 40, alignItems: 'center', justifyContent: 'center'},
    plainLabel: {fontSize: 14, fontWeight: '500', color: colors.muted},
    disabled: {opacity: 0.46},
    pressed: {opacity: 0.78},
  })
