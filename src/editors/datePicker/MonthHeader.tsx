/*
 * Draws the title row and weekday row above a day grid. It keeps no month of its own: an arrow
 * computes the neighbouring month and hands it to the parent, which passes it back as `month`. The
 * minimum day limits just the way back.
 */
import ChevronLeft from 'lucide-react-native/icons/chevron-left'
import ChevronRight from 'lucide-react-native/icons/chevron-right'
import {Pressable, StyleSheet, View} from 'react-native'
import {addMonths, monthLabels, startOfMonth, weekdayLabels} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {PICKER_MAX_FONT_SCALE} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {CALENDAR_GRID_GAP, CALENDAR_GRID_INSET} from './dateRange'

interface MonthHeaderProps {
  /**
   * Must be the first of the month at midnight. With 15 March and a minimum of 10 March, the
   * comparison below would fail and leave the back arrow enabled.
   */
  month: Date
  /**
   * Any day of the earliest month will do, since it is reduced to the start of its month. Null
   * means no limit.
   */
  minimumDay: Date | null
  onChangeMonth: (month: Date) => void
}

/** The month with its arrow buttons, and the names of the weekdays. */
export function MonthHeader({month, minimumDay, onChangeMonth}: MonthHeaderProps) {
  const themed = useThemedStyles(headerStyles)
  const {muted} = useColors()
  const {t} = useTranslation()
  // With a minimum of 10 March, March compares equal to 1 March and disables the arrow, while
  // April does not. `<=` compares the dates by time; `===` would compare the objects and fail for
  // equal dates.
  const isFirst = minimumDay !== null && month <= startOfMonth(minimumDay)
  // The title is a live region, so screen readers can announce the new month after an arrow is
  // pressed. The weekday names are hidden from them as mere column headings.
  return (
    <View>
      <View style={styles.row}>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('a11y.prevMonth')}
          disabled={isFirst}
          hitSlop={8}
          onPress={() => onChangeMonth(addMonths(month, -1))}
          style={({pressed}) => [
            styles.arrow,
            pressed && styles.pressed,
            isFirst && styles.disabled,
          ]}
        >
          <ChevronLeft size={18} color={muted} />
        </Pressable>
        <Text accessibilityRole="header" aria-live="polite" style={themed.title}>
          {`${monthLabels()[month.getMonth()]} ${month.getFullYear()}`}
        </Text>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('a11y.nextMonth')}
          hitSlop={8}
          onPress={() => onChangeMonth(addMonths(month, 1))}
          style={({pressed}) => [styles.arrow, pressed && styles.pressed]}
        >
          <ChevronRight size={18} color={muted} />
        </Pressable>
      </View>
      <View style={styles.weekdays} aria-hidden importantForAccessibility="no-hide-descendants">
        {weekdayLabels().map(weekday => (
          <Text
            key={weekday}
            numberOfLines={1}
            maxFontSizeMultiplier={PICKER_MAX_FONT_SCALE}
            style={themed.weekday}
          >
            {weekday}
          </Text>
        ))}
      </View>
    </View>
  )
}

/**
 * The weekday row takes its gap and inset from the constants of the calendar grid, which keeps the
 * names above their columns.
 */
const styles = StyleSheet.create({
  row: {flexDirection: 'row', alignItems: 'center', justifyContent: 'space-between'},
  arrow: {width: 28, height: 28, alignItems: 'center', justifyContent: 'center'},
  pressed: {opacity: 0.6},
  disabled: {opacity: 0.28},
  weekdays: {
    flexDirection: 'row',
    gap: CALENDAR_GRID_GAP,
    paddingHorizontal: CALENDAR_GRID_INSET,
    paddingVertical: 4,
  },
})

/**
 * `flex: 1` with `minWidth: 0` gives the weekdays equal widths, even where a long name would need
 * more room.
 */
const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 14, fontWeight: '600', color: colors.ink},
    weekday: {
      flex: 1,
      minWidth: 0,
      fontSize: 11,
      fontWeight: '500',
      textAlign: 'center',
      color: colors.muted,
    },
  })
