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
  /** Whole weeks. */
  days: readonly Date[]
  month: Date
  today: Date
  minimumDay: Date | null
  /** A single chosen day. */
  selectedDay?: Date
  /** Where a range is chosen: what it shows at the moment. */
  range?: DateRangeSelection
  /** The range as it was before the finger came down: its ends are the ones that can be moved. */
  settledRange?: DateRangeSelection
  onPressDay: (day: Date) => void
  /** Moves one end of the range by a day. */
  onAdjust?: (endpoint: RangeEndpoint, step: 1 | -1) => void
  /** The day whose cell takes the focus, since the one that had it has changed its part. */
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
              part={partOf(day, selectedDay, range)}
              handle={handleOf(partOf(day, undefined, settledRange))}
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

/** What a day is to the choice. "only" is a range of one day. */
type Part = 'selected' | 'start' | 'end' | 'only' | 'middle' | null

function partOf(day: Date, selectedDay?: Date, range?: DateRangeSelection): Part {
  if (selectedDay) return isSameDay(day, selectedDay) ? 'selected' : null
  const {startDate, endDate} = range ?? {startDate: null, endDate: null}
  const isStart = startDate !== null && isSameDay(day, startDate)
  const isEnd = endDate !== null && isSameDay(day, endDate)
  if (isStart) return isEnd ? 'only' : 'start'
  if (isEnd) return 'end'
  return startDate && endDate && day > startDate && day < endDate ? 'middle' : null
}

type Handle = 'start' | 'end' | 'only'

const handleOf = (part: Part): Handle | null =>
  part === 'start' || part === 'end' || part === 'only' ? part : null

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
  part: Part
  /** Not before the finger is up: a browser makes a new element of it, and the press would be lost. */
  handle: Handle | null
  onPress: () => void
  onAdjust?: (endpoint: RangeEndpoint, step: 1 | -1) => void
  focus: {day: Date} | null
}

/** One component for every kind of day, so that a cell keeps its touch and its focus when it changes. */
function CalendarDay({
  day,
  name,
  outside,
  past,
  isToday,
  disabled,
  part,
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

  const end = handleOf(part)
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
        : selectedButtonProps(end !== null || part === 'selected'))}
      style={[
        styles.day,
        isToday && part === null && themed.today,
        part === 'selected' && themed.selected,
        disabled && styles.disabled,
      ]}
    >
      {end && <View style={[styles.circle, themed.selected]} />}
      {part === 'middle' && <View style={[styles.circle, themed.middle]} />}
      <Text
        style={[
          themed.number,
          (outside || past) && themed.faint,
          ((outside && past) || disabled) && themed.off,
          isToday && part === 'middle' && themed.todayInRange,
          part !== null && part !== 'middle' && themed.selectedNumber,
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
    // Equal columns, whatever the numbers need.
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
