import {Pressable, StyleSheet, View} from 'react-native'
import {Button} from '@/ui/kit/Button'
import {PICKER_MAX_FONT_SCALE} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface PickerTab<Value extends string> {
  value: Value
  label: string
  disabled?: boolean
}

interface PickerTabsProps<Value extends string> {
  tabs: readonly PickerTab<Value>[]
  /** Null while none has been chosen. */
  active: Value | null
  onSelect: (value: Value) => void
}

/** The kinds that a picker's card offers, side by side on top of it. */
export function PickerTabs<Value extends string>({tabs, active, onSelect}: PickerTabsProps<Value>) {
  const themed = useThemedStyles(tabStyles)
  return (
    <View accessibilityRole="tablist" style={themed.tabs}>
      {tabs.map(({value, label, disabled}) => (
        <Pressable
          key={value}
          accessibilityRole="tab"
          aria-selected={value === active}
          disabled={disabled}
          hitSlop={{top: 6, bottom: 6}}
          onPress={() => onSelect(value)}
          style={({pressed}) => [
            styles.tab,
            value === active && themed.tabActive,
            pressed && styles.pressed,
            disabled && styles.disabled,
          ]}
        >
          <Text
            numberOfLines={1}
            maxFontSizeMultiplier={PICKER_MAX_FONT_SCALE}
            style={[themed.label, value === active && themed.labelActive]}
          >
            {label}
          </Text>
        </Pressable>
      ))}
    </View>
  )
}

/** Takes back, at the foot of the card, what the picker has set. */
export function PickerRemoveButton({label, onPress}: {label: string; onPress: () => void}) {
  const themed = useThemedStyles(tabStyles)
  const {rose} = useColors()
  return (
    <Button
      tone="plain"
      label={label}
      pressedOpacity={0.7}
      onPress={onPress}
      ink={rose}
      style={themed.footer}
      labelStyle={styles.remove}
    />
  )
}

const styles = StyleSheet.create({
  tab: {
    // The longest label needs more than its share.
    flexGrow: 1,
    flexShrink: 1,
    height: 32,
    paddingHorizontal: 4,
    borderRadius: 9,
    alignItems: 'center',
    justifyContent: 'center',
  },
  remove: {fontSize: 13, fontWeight: '500'},
  pressed: {opacity: 0.7},
  disabled: {opacity: 0.4},
})

const tabStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    tabs: {
      flexDirection: 'row',
      gap: 2,
      padding: 3,
      borderRadius: 12,
      backgroundColor: colors.cream,
    },
    tabActive: {backgroundColor: colors.raisedFill},
    label: {fontSize: 12, fontWeight: '500', color: colors.muted},
    labelActive: {color: colors.ink},
    footer: {
      minHeight: 40,
      marginBottom: -4,
      borderRadius: 0,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
  })
