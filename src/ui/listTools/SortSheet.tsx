/*
 * Shows a bottom sheet with one radio row per sort option and marks the row whose value equals the
 * current sort. The component keeps no selection of its own: a tap passes the row's value to the
 * caller, and the mark moves once the caller renders it again with a new sort. Visibility is the
 * caller's too, so choosing and closing are reported through separate callbacks.
 */
import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '@/ui/BottomSheet'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'

interface SortSheetProps<Sort extends string> {
  visible: boolean
  title: string
  /**
   * Values double as React keys, so they must be unique. Rows appear in the order of this array.
   */
  options: readonly {value: Sort; label: string}[]
  sort: Sort
  /**
   * Also called when the current option is tapped. The sheet doesn't call `onClose` after it, so
   * the caller has to hide the sheet itself.
   */
  onChoose: (sort: Sort) => void
  onClose: () => void
}

/** The sheet for choosing the sort order of a tab's list. */
export function SortSheet<Sort extends string>({
  visible,
  title,
  options,
  sort,
  onChoose,
  onClose,
}: SortSheetProps<Sort>) {
  // Limits the sheet to 86% of the window, for example 688 of 800 points. Longer lists scroll
  // inside it.
  const {height} = useWindowDimensions()
  const styles = useThemedStyles(sortStyles)
  const colors = useColors()
  // The list ends at least 20 points above the edge: an inset of 0 gives 12 + 8 = 20, and an inset
  // of 34 gives 42.
  const {bottom} = useSafeAreaInsets()
  return (
    <BottomSheet
      visible={visible}
      onClose={onClose}
      title={title}
      maxHeight={Math.round(height * 0.86)}
    >
      <BottomSheetScrollView showsVerticalScrollIndicator={false}>
        <View role="radiogroup" style={[styles.body, {paddingBottom: Math.max(bottom, 12) + 8}]}>
          <Text accessibilityRole="header" style={styles.title}>
            {title}
          </Text>
          {options.map(({value, label}) => (
            <Pressable
              key={value}
              role="radio"
              aria-checked={value === sort}
              onPress={() => onChoose(value)}
              style={({pressed}) => [
                styles.row,
                value === sort && styles.current,
                pressed && styles.pressed,
              ]}
            >
              <TruncatedText numberOfLines={1} style={styles.label}>
                {label}
              </TruncatedText>
              {value === sort && <Check size={18} color={colors.ink} strokeWidth={2.3} />}
            </Pressable>
          ))}
        </View>
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

const sortStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: {paddingHorizontal: 16, gap: 2},
    title: {paddingBottom: 10, fontSize: 20, fontWeight: '600', color: colors.ink},
    row: {
      minHeight: 48,
      paddingHorizontal: 14,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
    },
    current: {backgroundColor: colors.cream},
    label: {flex: 1, fontSize: 15, fontWeight: '500', color: colors.ink},
    pressed: {opacity: 0.7},
  })
