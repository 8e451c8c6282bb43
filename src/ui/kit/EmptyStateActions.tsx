import type {LucideIcon} from 'lucide-react-native'
import {Pressable, StyleSheet, View} from 'react-native'
import {Ionicon, type IoniconName} from './Ionicon'
import {PrimaryButton} from './PrimaryButton'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'

export interface EmptyStateAction {
  /** Also tells the actions of one list apart. */
  label: string
  icon?: IoniconName
  onPress: () => void
}

interface SecondaryAction extends Omit<EmptyStateAction, 'icon'> {
  icon?: IoniconName | LucideIcon
  disabled?: boolean
}

interface EmptyStateActionsProps {
  primary: EmptyStateAction
  secondary?: readonly SecondaryAction[]
}

/** The buttons under an empty list. */
export function EmptyStateActions({primary, secondary = []}: EmptyStateActionsProps) {
  const styles = useThemedStyles(emptyActionStyles)
  const colors = useColors()
  return (
    <View style={styles.column}>
      <PrimaryButton small {...primary} style={styles.fullWidth} />
      {secondary.length > 0 && (
        <View style={styles.row}>
          {secondary.map(({label, icon: Icon, disabled = false, onPress}) => (
            <Pressable
              key={label}
              accessibilityRole="button"
              disabled={disabled}
              onPress={onPress}
              style={({pressed}) => [
                styles.secondary,
                pressed && {opacity: 0.78},
                disabled && {opacity: 0.42},
              ]}
            >
              {typeof Icon === 'string' ? (
                <Ionicon name={Icon} size={16} color={colors.amber} />
              ) : (
                Icon && <Icon size={16} color={colors.amber} />
              )}
              <Text numberOfLines={2} style={styles.label}>
                {label}
              </Text>
            </Pressable>
          ))}
        </View>
      )}
    </View>
  )
}

const emptyActionStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    column: {width: '100%', maxWidth: 420, gap: 9},
    fullWidth: {width: '100%'},
    row: {flexDirection: 'row', gap: 9},
    secondary: {
      flex: 1,
      minWidth: 0,
      minHeight: 42,
      paddingHorizontal: 10,
      paddingVertical: 6,
      flexDirection: 'row',
      alignItems: 'center',
      justifyContent: 'center',
      gap: 6,
      borderRadius: 14,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    label: {
      flexShrink: 1,
      fontSize: 13,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.text,
    },
  })
