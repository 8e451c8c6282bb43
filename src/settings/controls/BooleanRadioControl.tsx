import {Pressable, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {settingsCopy} from '../copy'
import {RadioIndicator} from './RadioIndicator'

interface BooleanRadioControlProps {
  /** Null or undefined while unknown: neither option is selected. */
  value: boolean | null | undefined
  /** Called only when the value changes. */
  onChange: (value: boolean) => void
  disabled?: boolean
  accessibilityLabel: string
}

export function BooleanRadioControl({
  value,
  onChange,
  disabled = false,
  accessibilityLabel,
}: BooleanRadioControlProps) {
  const styles = useThemedStyles(controlStyles)
  const options = [
    {label: settingsCopy.boolean.on, option: true},
    {label: settingsCopy.boolean.off, option: false},
  ]
  return (
    <View
      role="radiogroup"
      aria-label={accessibilityLabel}
      style={[styles.control, disabled && styles.disabled]}
    >
      {options.map(({label, option}) => {
        const isChosen = value === option
        return (
          <Pressable
            key={label}
            role="radio"
            aria-checked={isChosen}
            disabled={disabled}
            hitSlop={{top: 6, bottom: 6}}
            onPress={() => {
              if (!isChosen) onChange(option)
            }}
            style={[styles.option, isChosen && styles.chosen]}
          >
            <RadioIndicator selected={isChosen} />
            <Text style={[styles.label, isChosen && styles.chosenLabel]}>{label}</Text>
          </Pressable>
        )
      })}
    </View>
  )
}

const controlStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    control: {
      flexDirection: 'row',
      padding: 2,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
    },
    disabled: {opacity: 0.45},
    option: {
      minHeight: 30,
      // Narrow padding, so that the longest row title fits next to the control on small phones.
      paddingHorizontal: 6,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 4,
      borderRadius: radii.round,
    },
    chosen: {backgroundColor: colors.raisedFill, ...shadow},
    label: {fontSize: 13, lineHeight: 17, fontWeight: '500', color: colors.muted},
    chosenLabel: {color: colors.ink},
  })
