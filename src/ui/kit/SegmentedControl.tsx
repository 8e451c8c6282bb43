/*
 * Draws a row of equally wide segments of which one is selected. The selection belongs to the
 * caller: a press only reports the option's value, and the highlight moves once the new value
 * comes back as a prop.
 */
import {Pressable, View} from 'react-native'
import {Text} from '../Text'
import {useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'

interface SegmentedOption<Value extends string> {
  value: Value
  label: string
}

interface SegmentedControlProps<Value extends string> {
  value: Value
  options: readonly SegmentedOption<Value>[]
  onChange: (value: Value) => void
  accessibilityLabel?: string
}

/**
 * The type parameter keeps a union of literals intact, so onChange receives that union instead of
 * a plain string.
 */
export function SegmentedControl<Value extends string>({
  value,
  options,
  onChange,
  accessibilityLabel,
}: SegmentedControlProps<Value>) {
  const styles = useThemedStyles(kitStyles)
  return (
    <View
      accessibilityRole="tablist"
      accessibilityLabel={accessibilityLabel}
      style={styles.segments}
    >
      {options.map(option => {
        // If no option matches the value, no segment is highlighted. The option's value is also
        // the React key, so it must be unique.
        const active = option.value === value
        return (
          <Pressable
            key={option.value}
            accessibilityRole="tab"
            aria-selected={active}
            onPress={() => onChange(option.value)}
            style={({pressed}) => [
              styles.segment,
              active && styles.segmentActive,
              pressed && {opacity: 0.74},
            ]}
          >
            <Text
              numberOfLines={1}
              style={[styles.segmentLabel, active && styles.segmentLabelActive]}
            >
              {option.label}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}
