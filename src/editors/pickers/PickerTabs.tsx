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
  /** Null if no tab is selected. */
  active: Value | null
  onSelect: (value: Value) => void
}

/** The tabs at the top of a picker's card. */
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

/** The button at the bottom of the card that removes the picker's value. */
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
    // Longer labels get more width.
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
