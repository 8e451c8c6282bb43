import {useEffect, useRef, type ComponentRef} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {formatDate, getDateKey, isSameDay, isSameMonth} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {Text} from '@/ui/Text'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {adjustableProps, stepByArrowKey} from '../adjustable'
import type {DateRangeSelection, RangeEndpoint} from '../types'
import {
  CALENDAR_GRID_COLUMNS,
  CALENDAR_GRID_GAP,
  CALENDAR_GRID_INSET,
  isDatePickerDateDisabled,
} from './dateRange'
import {moveFocus} from './moveFocus'

interface CalendarDayGridProps {
  /** The days of whole weeks. */
  days: readonly Date[]
  month: Date
  today: Date
  minimumDay: Date | null
  /** The selected day, if the picker selects a single day. */
  selectedDay?: Date
  /** The range to display, if the picker selects a range. During a drag this is the preview. */
  range?: DateRangeSelection
  /** The range without the current drag. Only its ends can be moved. */
  settledRange?: DateRangeSelection
  onPressDay: (day: Date) => void
  /** Called to move one end of the range by a day. */
  onAdjust?: (endpoint: RangeEndpoint, step: 1 | -1) => void
  /**
   * The day that receives the accessibility focus, because the previously focused cell is no longer an end of the
   * range.
   */
  focus?: {day: Date} | null
}

export function CalendarDayGrid({
  days,
  month,
  today,
  minimumDay,
  selectedDay,
  range,
  settledRange,
  onPressDay,
  onAdjust,
  focus,
}: CalendarDayGridProps) {
  const weeks = Array.from({length: days.length / CALENDAR_GRID_COLUMNS}, (_, week) =>
    days.slice(week * CALENDAR_GRID_COLUMNS, (week + 1) * CALENDAR_GRID_COLUMNS),
  )
  return (
    <View style={styles.grid}>
      {weeks.map((week, at) => (
        <View key={at} style={styles.week}>
          {week.map(day => (
            <CalendarDay
              key={getDateKey(day)}
              day={day}
              name={formatDate(day, {day: 'numeric', month: 'long'})}
              outside={!isSameMonth(day, month)}
              past={day < today}
              isToday={isSameDay(day, today)}
              disabled={isDatePickerDateDisabled(day, minimumDay)}
              role={getDayRole(day, selectedDay, range)}
              handle={getHandle(getDayRole(day, undefined, settledRange))}
              onPress={() => onPressDay(day)}
              onAdjust={onAdjust}
              focus={focus && isSameDay(focus.day, day) ? focus : null}
            />
          ))}
        </View>
      ))}
    </View>
  )
}

/** The day's role in the selection. "only" is a range of one day. */
type DayRole = 'selected' | 'start' | 'end' | 'only' | 'middle' | null

function getDayRole(day: Date, selectedDay?: Date, range?: DateRangeSelection): DayRole {
  if (selectedDay) return isSameDay(day, selectedDay) ? 'selected' : null
  const {startDate, endDate} = range ?? {startDate: null, endDate: null}
  const isStart = startDate !== null && isSameDay(day, startDate)
  const isEnd = endDate !== null && isSameDay(day, endDate)
  if (isStart) return isEnd ? 'only' : 'start'
  if (isEnd) return 'end'
  return startDate && endDate && day > startDate && day < endDate ? 'middle' : null
}

type Handle = 'start' | 'end' | 'only'

const getHandle = (role: DayRole): Handle | null =>
  role === 'start' || role === 'end' || role === 'only' ? role : null

const HANDLE_LABELS = {
  start: 'dates.rangeStartHandle',
  end: 'dates.rangeEndHandle',
  only: 'dates.rangeDateHandle',
} as const

interface CalendarDayProps {
  day: Date
  name: string
  outside: boolean
  past: boolean
  isToday: boolean
  disabled: boolean
  role: DayRole
  /**
   * Set only after a touch has ended: browsers recreate the element when this changes, which would cancel the touch.
   */
  handle: Handle | null
  onPress: () => void
  onAdjust?: (endpoint: RangeEndpoint, step: 1 | -1) => void
  focus: {day: Date} | null
}

/** All days use the same component, so that a cell keeps its touch and focus when its role changes. */
function CalendarDay({
  day,
  name,
  outside,
  past,
  isToday,
  disabled,
  role,
  handle,
  onPress,
  onAdjust,
  focus,
}: CalendarDayProps) {
  const themed = useThemedStyles(dayStyles)
  const {t} = useTranslation()
  const cell = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => {
    if (focus) moveFocus(cell.current)
  }, [focus])

  const end = getHandle(role)
  const adjust = (step: 1 | -1) => onAdjust?.(handle === 'end' ? 'end' : 'start', step)
  const labels = {increase: t('a11y.increase'), decrease: t('a11y.decrease')}
  return (
    <Pressable
      ref={cell}
      accessibilityRole="button"
      accessibilityLabel={end ? t(HANDLE_LABELS[end], {date: day.getDate()}) : name}
      disabled={disabled}
      onPress={onPress}
      {...(handle
        ? {
            ...adjustableProps(adjust, labels),
            accessibilityHint: t('dates.adjustRangeHandle'),
            'aria-selected': true,
            'aria-valuetext': name,
            'aria-valuenow': day.getDate(),
            onKeyDown: stepByArrowKey(adjust),
          }
        : selectedButtonProps(end !== null || role === 'selected'))}
      style={[
        styles.day,
        isToday && role === null && themed.today,
        role === 'selected' && themed.selected,
        disabled && styles.disabled,
      ]}
    >
      {end && <View style={[styles.circle, themed.selected]} />}
      {role === 'middle' && <View style={[styles.circle, themed.middle]} />}
      <Text
        style={[
          themed.number,
          (outside || past) && themed.faint,
          ((outside && past) || disabled) && themed.off,
          isToday && role === 'middle' && themed.todayInRange,
          role !== null && role !== 'middle' && themed.selectedNumber,
        ]}
      >
        {day.getDate()}
      </Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  grid: {gap: CALENDAR_GRID_GAP},
  week: {flexDirection: 'row', gap: CALENDAR_GRID_GAP, paddingHorizontal: CALENDAR_GRID_INSET},
  day: {
    // All columns have the same width.
    flex: 1,
    minWidth: 0,
    height: 48,
    borderRadius: 12,
    alignItems: 'center',
    justifyContent: 'center',
    userSelect: 'none',
  },
  circle: {
    position: 'absolute',
    top: 8,
    alignSelf: 'center',
    width: 32,
    height: 32,
    borderRadius: 16,
    pointerEvents: 'none',
  },
  disabled: {opacity: 0.48},
})

const dayStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    today: {borderWidth: 1, borderColor: colors.border, backgroundColor: colors.cream},
    selected: {backgroundColor: colors.selectedFill},
    middle: {borderWidth: 1, borderStyle: 'dashed', borderColor: colors.amber},
    number: {fontSize: 14, fontWeight: '400', color: colors.ink, pointerEvents: 'none'},
    faint: {color: colors.faint},
    off: {color: colors.border},
    todayInRange: {color: colors.amber, fontWeight: '500'},
    selectedNumber: {color: colors.selectedInk},
  })
