import Check from 'lucide-react-native/icons/check'
import type {ReactNode} from 'react'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {TruncatedText} from '@/ui/TruncatedText'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface PersonRowProps {
  picture: ReactNode
  title: string
  subtitle?: string | null
  label: string
  selected: boolean
  onPress: () => void
}

/** A person or agent in a list to select from. */
export function PersonRow({picture, title, subtitle, label, selected, onPress}: PersonRowProps) {
  const themed = useThemedStyles(rowStyles)
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      {...selectedButtonProps(selected)}
      onPress={onPress}
      style={({pressed}) => [
        styles.row,
        selected && {backgroundColor: colors.cream},
        pressed && styles.pressed,
      ]}
    >
      {picture}
      <View style={styles.texts}>
        <TruncatedText numberOfLines={1} style={themed.name}>
          {title}
        </TruncatedText>
        {subtitle ? (
          <TruncatedText numberOfLines={1} style={themed.subtitle}>
            {subtitle}
          </TruncatedText>
        ) : null}
      </View>
      {selected && <Check size={16} color={colors.ink} strokeWidth={2.3} />}
    </Pressable>
  )
}

/** Scrollable list of people with a limited height. */
export const PeopleList = ({children}: {children: ReactNode}) => (
  <ScrollView
    style={styles.list}
    nestedScrollEnabled
    bounces={false}
    showsVerticalScrollIndicator={false}
    keyboardShouldPersistTaps="handled"
  >
    {children}
  </ScrollView>
)

const styles = StyleSheet.create({
  list: {maxHeight: 268},
  row: {
    minHeight: 46,
    paddingHorizontal: 8,
    paddingVertical: 6,
    borderRadius: 14,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 9,
  },
  pressed: {opacity: 0.7},
  texts: {flex: 1, minWidth: 0},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    name: {fontSize: 14, fontWeight: '500', color: colors.ink},
    subtitle: {marginTop: 1, fontSize: 11, color: colors.muted},
  })
