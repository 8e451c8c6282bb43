import {memo, useState} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {shortWeekday} from '@/data/calendar/dates'
import {type CalendarItem, getItemsByDay} from '@/data/calendar/items'
import {getDateKey, getMonthGridDays, getWeekDays, isSameMonth} from '@/i18n/dates'
import {useToday} from '@/i18n/useToday'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {getDotColors, getLongDate} from './dayLabels'
import {DAY_HEIGHT, MonthLines, NUMBER_SIZE, NUMBER_TOP} from './MonthLines'

interface MobileMonthGridProps {
  selectedDate: Date
  /** Items of all days. */
  items: readonly CalendarItem[]
  /** 0 until it has been measured. */
  width: number
  onSelectDate: (day: Date) => void
}

/** Shows six weeks, with dots for each day's first items. */
export const MobileMonthGrid = memo(
  function MobileMonthGrid({selectedDate, items, width, onSelectDate}: MobileMonthGridProps) {
    const today = getDateKey(useToday())
    const selected = getDateKey(selectedDate)
    const days = getMonthGridDays(selectedDate)
    const keys = days.map(getDateKey)
    const itemsByDay = getItemsByDay(items)
    const {fontScale} = useWindowDimensions()
    return (
      <View style={styles.days}>
        {width > 0 && (
          <MonthLines
            width={width}
            dots={keys.map(key => getDotColors(itemsByDay.get(key)))}
            selected={keys.indexOf(selected)}
          />
        )}
        {days.map((day, at) => (
          <MonthDay
            key={keys[at]}
            time={day.getTime()}
            isOutside={!isSameMonth(day, selectedDate)}
            isToday={keys[at] === today}
            isSelected={keys[at] === selected}
            fontScale={fontScale}
            onSelectDate={onSelectDate}
          />
        ))}
      </View>
    )
  },
  (last, next) =>
    last.selectedDate.getTime() === next.selectedDate.getTime() &&
    last.items === next.items &&
    last.width === next.width &&
    last.onSelectDate === next.onSelectDate,
)

/** The row of weekday names, shared by all months. */
export function Weekdays() {
  const themed = useThemedStyles(gridStyles)
  const [today] = useState(() => new Date())
  return (
    <View style={themed.weekdays}>
      {getWeekDays(today).map(day => (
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
  fontScale: number
  onSelectDate: (day: Date) => void
}

/**
 * Consists of only a button and a text, which is also the circle, because three months of 42 days
 * are rendered.
 */
const MonthDay = memo(function MonthDay({
  time,
  isOutside,
  isToday,
  isSelected,
  fontScale,
  onSelectDate,
}: MonthDayProps) {
  const themed = useThemedStyles(gridStyles)
  const day = new Date(time)
  const isWeekend = day.getDay() % 6 === 0
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={getLongDate(day)}
      {...selectedButtonProps(isSelected)}
      onPress={() => onSelectDate(day)}
      style={({pressed}) => [styles.day, pressed && styles.pressed]}
    >
      <Text
        style={[
          themed.number,
          // The circle around the number doesn't grow with the font scale.
          {lineHeight: NUMBER_SIZE / fontScale},
          isWeekend && themed.weekend,
          isOutside && themed.outside,
          isToday && themed.today,
          isSelected && themed.selected,
        ]}
      >
        {day.getDate()}
      </Text>
    </Pressable>
  )
})

const styles = StyleSheet.create({
  days: {flexDirection: 'row', flexWrap: 'wrap'},
  day: {width: `${100 / 7}%`, height: DAY_HEIGHT, paddingTop: NUMBER_TOP, alignItems: 'center'},
  pressed: {opacity: 0.74},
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
    number: {
      width: NUMBER_SIZE,
      height: NUMBER_SIZE,
      borderRadius: NUMBER_SIZE / 2,
      fontSize: 15,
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
  })
