import ChevronLeft from 'lucide-react-native/icons/chevron-left'
import {Pressable, StyleSheet, View} from 'react-native'
import {shortWeekday} from '@/data/calendar/dates'
import {formatDate, getDateKey, isSameDay} from '@/i18n/dates'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {countDayItems, getMonthLabel, type UpcomingItemsByDay} from '../upcomingDays'
import {todayCopy} from '../copy'

const UPCOMING_MAX_DOTS = 3

interface UpcomingDayStripProps {
  days: readonly Date[]
  today: Date
  byDay: UpcomingItemsByDay
  /** "YYYY-MM-DD", or null for all days. */
  selectedDay: string | null
  onSelectDay: (day: string | null) => void
}

export function UpcomingDayStrip({
  days,
  today,
  byDay,
  selectedDay,
  onSelectDay,
}: UpcomingDayStripProps) {
  const themed = useThemedStyles(stripStyles)
  const {muted} = useColors()
  return (
    <View style={styles.strip}>
      <View style={styles.top}>
        <Text numberOfLines={1} style={themed.month}>
          {getMonthLabel(days)}
        </Text>
        {selectedDay !== null && (
          <Pressable
            accessibilityRole="button"
            hitSlop={8}
            onPress={() => onSelectDay(null)}
            style={({pressed}) => [styles.showAll, pressed && styles.pressed]}
          >
            <ChevronLeft size={14} color={muted} />
            <Text style={themed.showAll}>{todayCopy.upcoming.showAll}</Text>
          </Pressable>
        )}
      </View>
      <View style={styles.days}>
        {days.map(day => {
          const key = getDateKey(day)
          const isSelected = key === selectedDay
          return (
            <UpcomingDayCell
              key={key}
              day={day}
              isSelected={isSelected}
              isToday={isSameDay(day, today)}
              count={countDayItems(byDay.get(key))}
              onPress={() => onSelectDay(isSelected ? null : key)}
            />
          )
        })}
      </View>
    </View>
  )
}

interface UpcomingDayCellProps {
  day: Date
  isSelected: boolean
  isToday: boolean
  count: number
  onPress: () => void
}

function UpcomingDayCell({day, isSelected, isToday, count, onPress}: UpcomingDayCellProps) {
  const themed = useThemedStyles(stripStyles)
  const name = formatDate(day, {weekday: 'long', day: 'numeric', month: 'long'})
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${name}: ${count}`}
      {...selectedButtonProps(isSelected)}
      onPress={onPress}
      style={({pressed}) => [themed.cell, isSelected && themed.selected, pressed && styles.pressed]}
    >
      <Text numberOfLines={1} style={[themed.weekday, isSelected && themed.selectedText]}>
        {shortWeekday(day)}
      </Text>
      <Text style={[themed.number, isToday && themed.today, isSelected && themed.selectedText]}>
        {day.getDate()}
      </Text>
      <View style={styles.dots}>
        {Array.from({length: Math.min(count, UPCOMING_MAX_DOTS)}, (_, dot) => (
          <View
            key={dot}
            style={[
              themed.dot,
              isSelected && (dot === 0 ? themed.firstSelectedDot : themed.selectedDot),
            ]}
          />
        ))}
      </View>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  strip: {gap: 8},
  top: {
    minHeight: 20,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 8,
  },
  showAll: {flexDirection: 'row', alignItems: 'center', gap: 2},
  pressed: {opacity: 0.74},
  days: {flexDirection: 'row', gap: 4},
  // Fixed height, so that days without dots are equally tall.
  dots: {height: 4, flexDirection: 'row', gap: 3},
})

const stripStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    month: {
      flexShrink: 1,
      fontSize: 11,
      lineHeight: 16,
      fontWeight: '600',
      letterSpacing: 0.6,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    showAll: {fontSize: 12, lineHeight: 16, fontWeight: '600', color: colors.muted},
    cell: {
      flex: 1,
      minWidth: 0,
      paddingVertical: 8,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      gap: 3,
    },
    selected: {borderColor: colors.selectedFill, backgroundColor: colors.selectedFill},
    weekday: {
      fontSize: 10,
      lineHeight: 13,
      fontWeight: '600',
      textTransform: 'uppercase',
      color: colors.muted,
    },
    number: {fontSize: 16, lineHeight: 21, fontWeight: '600', color: colors.ink},
    today: {color: colors.amber},
    selectedText: {color: colors.selectedInk},
    dot: {width: 4, height: 4, borderRadius: 2, backgroundColor: colors.amber},
    firstSelectedDot: {backgroundColor: colors.raisedFill},
    selectedDot: {backgroundColor: colors.selectedInk},
  })
