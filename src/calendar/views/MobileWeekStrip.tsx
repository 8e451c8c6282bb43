import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {shortWeekday} from '@/data/calendar/dates'
import {type CalendarItem, getItemsByDay} from '@/data/calendar/items'
import {getDateKey, getWeekDays, isSameDay} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {countItemsWithoutDot, getDotColors, getLongDate} from './dayLabels'

interface MobileWeekStripProps {
  selectedDate: Date
  /** Items of all days. */
  items: readonly CalendarItem[]
  onSelectDate: (day: Date) => void
}

const NUMBER_SIZE = 32

/** Shows the week of the selected day, with dots for each day's items. */
export function MobileWeekStrip({selectedDate, items, onSelectDate}: MobileWeekStripProps) {
  const themed = useThemedStyles(stripStyles)
  const today = useToday()
  const itemsByDay = getItemsByDay(items)
  const {fontScale} = useWindowDimensions()
  return (
    <View style={styles.strip}>
      {getWeekDays(selectedDate).map(day => {
        const isSelected = isSameDay(day, selectedDate)
        const dayItems = itemsByDay.get(getDateKey(day))
        const dots = getDotColors(dayItems)
        const others = countItemsWithoutDot(dayItems)
        return (
          <Pressable
            key={day.getTime()}
            accessibilityRole="button"
            accessibilityLabel={getLongDate(day)}
            {...selectedButtonProps(isSelected)}
            onPress={() => onSelectDate(day)}
            style={({pressed}) => [styles.day, pressed && styles.pressed]}
          >
            <Text
              numberOfLines={1}
              // Larger text doesn't fit into a seventh of the screen.
              maxFontSizeMultiplier={1.6}
              style={[themed.weekday, isSelected && themed.selectedWeekday]}
            >
              {shortWeekday(day)}
            </Text>
            <Text
              style={[
                themed.number,
                // The circle around the number doesn't grow with the font scale.
                {lineHeight: NUMBER_SIZE / fontScale},
                isSameDay(day, today) && themed.today,
                isSelected && themed.selected,
              ]}
            >
              {day.getDate()}
            </Text>
            <View style={styles.dots}>
              {dots.map((color, at) => (
                <View key={at} style={[styles.dot, {backgroundColor: color}]} />
              ))}
              {others > 0 && <Text style={themed.others}>{`+${others}`}</Text>}
            </View>
          </Pressable>
        )
      })}
    </View>
  )
}

const styles = StyleSheet.create({
  strip: {minHeight: 68, flexDirection: 'row', gap: 4},
  day: {flex: 1, minWidth: 0, alignItems: 'center', gap: 2},
  pressed: {opacity: 0.74},
  dots: {
    height: 10,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
  },
  dot: {width: 4, height: 4, borderRadius: 2},
})

const stripStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    weekday: {fontSize: 12, lineHeight: 16, textTransform: 'capitalize', color: colors.muted},
    selectedWeekday: {color: colors.ink},
    number: {
      width: NUMBER_SIZE,
      height: NUMBER_SIZE,
      borderRadius: NUMBER_SIZE / 2,
      fontSize: 15,
      textAlign: 'center',
      fontVariant: ['tabular-nums'],
      color: colors.ink,
      overflow: 'hidden',
    },
    today: {backgroundColor: colors.cream},
    selected: {backgroundColor: colors.selectedFill, color: colors.selectedInk},
    others: {fontSize: 9, lineHeight: 10, color: colors.muted},
  })
