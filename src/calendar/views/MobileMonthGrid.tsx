import {memo, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {getDateKey, getMonthGridDays, getWeekDays, isSameMonth} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {shortWeekday} from '../dates'
import {type CalendarItem, getItemsByDay} from '../items'
import {getDotColors, getLongDate} from './dayFacts'

interface MobileMonthGridProps {
  selectedDate: Date
  /** Of any days. */
  items: readonly CalendarItem[]
  onSelectDate: (day: Date) => void
}

const WEEKS = [0, 7, 14, 21, 28, 35]

/** Six weeks, with dots for each day's first items. */
export const MobileMonthGrid = memo(
  function MobileMonthGrid({selectedDate, items, onSelectDate}: MobileMonthGridProps) {
    const today = getDateKey(useToday())
    const selected = getDateKey(selectedDate)
    const days = getMonthGridDays(selectedDate)
    const itemsByDay = getItemsByDay(items)
    return (
      <View>
        <Weekdays />
        {WEEKS.map(first => (
          <View key={first} style={styles.week}>
            {days.slice(first, first + 7).map(day => {
              const key = getDateKey(day)
              return (
                <MonthDay
                  key={key}
                  time={day.getTime()}
                  isOutside={!isSameMonth(day, selectedDate)}
                  isToday={key === today}
                  isSelected={key === selected}
                  dots={getDotColors(itemsByDay.get(key))}
                  onSelectDate={onSelectDate}
                />
              )
            })}
          </View>
        ))}
      </View>
    )
  },
  (last, next) =>
    last.selectedDate.getTime() === next.selectedDate.getTime() &&
    last.items === next.items &&
    last.onSelectDate === next.onSelectDate,
)

function Weekdays() {
  const themed = useThemedStyles(gridStyles)
  const [monday] = useState(() => new Date())
  return (
    <View style={themed.weekdays}>
      {getWeekDays(monday).map(day => (
        <Text key={day.getDay()} numberOfLines={1} style={themed.weekday}>
          {shortWeekday(day)}
        </Text>
      ))}
    </View>
  )
}

interface MonthDayProps {
  time: number
  isOutside: boolean
  isToday: boolean
  isSelected: boolean
  dots: string
  onSelectDate: (day: Date) => void
}

/** The number is its own circle, and a day without items has no row of dots: a month has 42 of these. */
const MonthDay = memo(function MonthDay({
  time,
  isOutside,
  isToday,
  isSelected,
  dots,
  onSelectDate,
}: MonthDayProps) {
  const themed = useThemedStyles(gridStyles)
  const day = new Date(time)
  const isWeekend = day.getDay() % 6 === 0
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={getLongDate(day)}
      aria-selected={isSelected}
      onPress={() => onSelectDate(day)}
      style={({pressed}) => [themed.day, pressed && styles.pressed]}
    >
      <Text
        style={[
          themed.number,
          isWeekend && themed.weekend,
          isOutside && themed.outside,
          isToday && themed.today,
          isSelected && themed.selected,
        ]}
      >
        {day.getDate()}
      </Text>
      {dots !== '' && (
        <View style={styles.dots}>
          {dots.split(' ').map((color, at) => (
            <View
              key={at}
              style={[styles.dot, isSelected ? themed.selectedDot : {backgroundColor: color}]}
            />
          ))}
        </View>
      )}
    </Pressable>
  )
})

const styles = StyleSheet.create({
  week: {flexDirection: 'row'},
  pressed: {opacity: 0.74},
  dots: {flexDirection: 'row', gap: 3, pointerEvents: 'none'},
  dot: {width: 4, height: 4, borderRadius: 2},
})

const gridStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    weekdays: {
      height: 36,
      flexDirection: 'row',
      alignItems: 'center',
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderBottomColor: colors.cream,
    },
    weekday: {
      flex: 1,
      fontSize: 12,
      textAlign: 'center',
      textTransform: 'capitalize',
      color: colors.muted,
    },
    day: {
      flex: 1,
      minHeight: 54,
      paddingTop: 3,
      alignItems: 'center',
      gap: 3,
      borderRightWidth: StyleSheet.hairlineWidth,
      borderBottomWidth: StyleSheet.hairlineWidth,
      borderColor: colors.cream,
    },
    number: {
      width: 36,
      height: 36,
      borderRadius: 18,
      fontSize: 15,
      lineHeight: 36,
      textAlign: 'center',
      fontVariant: ['tabular-nums'],
      color: colors.ink,
      overflow: 'hidden',
      pointerEvents: 'none',
    },
    weekend: {color: colors.muted},
    outside: {color: colors.faint},
    today: {backgroundColor: colors.cream},
    selected: {backgroundColor: colors.selectedFill, color: colors.selectedInk},
    selectedDot: {backgroundColor: colors.faint},
  })
