/*
 * Lets the user pick one day, from quick buttons or a month grid, and optionally a time. A single
 * `Choice` object holds the unsaved state: the month header, the grid, the wheels and the footer
 * are drawn from it and send partial changes back through `change`. Without `showTime`, a pressed
 * day goes straight to the parent. With it, the day stays in the choice until "Done" combines it
 * with the time. New values from the parent replace the whole choice.
 */
import Clock from 'lucide-react-native/icons/clock'
import X from 'lucide-react-native/icons/x'
import {useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {getMinuteOfDay, minutesToTime} from '@/i18n/clockTimes'
import {addDays, isSameDay, startOfDay, startOfMonth} from '@/i18n/dates'
import {useTranslation} from '@/i18n/i18n'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {PickerOption} from '../PickerOption'
import {CalendarDayGrid} from './CalendarDayGrid'
import {isDatePickerDateDisabled} from './dateRange'
import {MonthHeader} from './MonthHeader'
import {atTime, getMonthGrid, getNextQuarterTime, getNextWeekend} from './pickerDays'
import {TimePickerPopover} from './TimePickerPopover'

interface DayPickerContentProps {
  /** The initial selection, not before the minimum. */
  date: Date
  /**
   * If false, the time of day inside `date` is ignored, and "Done" reports midnight unless the
   * user adds a time.
   */
  hasTime: boolean
  showTime: boolean
  today: Date
  minimumDay: Date | null
  allowSameDateSelection: boolean
  /**
   * When `hasTime` is false, the date is the start of the day.
   */
  onSelectDate: (date: Date, hasTime: boolean) => void
  onClose?: () => void
}

/**
 * The unsaved state. `month` is what the calendar shows and moves independently of `day`, so
 * browsing does not alter the selection. `day` may still carry a time of day, which is replaced or
 * removed before it is reported.
 */
interface Choice {
  month: Date
  day: Date
  hasTime: boolean
  time: string
  wheelOpen: boolean
}

/**
 * Without a time, `time` still gets the next quarter hour, so it holds a valid value while
 * `hasTime` is false. A date at 14:30 with a time starts as "14:30". When `showTime` is false,
 * `hasTime` is dropped too, which lets the quick buttons appear as chosen.
 */
const choiceOf = (date: Date, hasTime: boolean, showTime: boolean): Choice => ({
  month: startOfMonth(date),
  day: date,
  hasTime: showTime && hasTime,
  time: hasTime ? minutesToTime(getMinuteOfDay(date)) : getNextQuarterTime(),
  wheelOpen: false,
})

/** Selects a day. With `showTime` also a time, and both are reported by the "Done" button. */
export function DayPickerContent({
  date,
  hasTime,
  showTime,
  today,
  minimumDay,
  allowSameDateSelection,
  onSelectDate,
  onClose,
}: DayPickerContentProps) {
  const {t} = useTranslation()
  const [choice, setChoice] = useState(() => choiceOf(date, hasTime, showTime))
  // Merges into the latest state rather than the rendered one, so two changes made before a render
  // both survive.
  const change = (changes: Partial<Choice>) => setChoice(last => ({...last, ...changes}))

  // Reset the selection when the parent passes a different date, but not for an equal one in a new object.
  const given = [date.getTime(), hasTime, showTime].join()
  const [shown, setShown] = useState(given)
  // Setting state while rendering makes React repeat this render before it shows the children, so
  // the old selection does not flash up. `shown` must be updated here as well: the repeated render
  // then finds equal strings and stops.
  if (shown !== given) {
    setShown(given)
    setChoice(choiceOf(date, hasTime, showTime))
  }

  const closeWheel = () => change({wheelOpen: false})
  // The callback closes just the wheel, leaving the picker and the selected time as they are.
  useBackKey(choice.wheelOpen, closeWheel)

  // The common path for quick buttons and grid cells. Disabled days are rejected first, whatever
  // the mode. Without `showTime`, the local choice is not updated: the new day shows once the
  // parent passes it back as `date`. Pressing the day already selected closes the picker instead,
  // unless the parent asked to have it reported again.
  const choose = (day: Date, changes: Partial<Choice>) => {
    if (isDatePickerDateDisabled(day, minimumDay)) return
    if (showTime) change({day, ...changes})
    else if (!allowSameDateSelection && isSameDay(day, choice.day)) onClose?.()
    else onSelectDate(startOfDay(day), false)
  }

  // A quick button stands for a day without a time, so pressing one also clears the time and
  // closes the wheel. For the same reason it is not marked as chosen while a time is set. A grid
  // cell passes no extra changes and keeps the time.
  const quickDays = [
    {label: t('dates.today'), day: today},
    {label: t('dates.tomorrow'), day: addDays(today, 1)},
    {label: t('dates.weekend'), day: getNextWeekend(today)},
  ]
  // Order matters here: the backdrop comes after the calendar and before the wheel, so a press
  // beside the wheel closes it instead of selecting the day underneath.
  return (
    <View>
      <View style={styles.quickDays}>
        {quickDays.map(({label, day}) => (
          <PickerOption
            key={label}
            label={label}
            chosen={!choice.hasTime && isSameDay(day, choice.day)}
            disabled={isDatePickerDateDisabled(day, minimumDay)}
            height={32}
            fontSize={11}
            onPress={() => choose(day, {hasTime: false, wheelOpen: false})}
          />
        ))}
      </View>
      <MonthHeader
        month={choice.month}
        minimumDay={minimumDay}
        onChangeMonth={month => change({month})}
      />
      <CalendarDayGrid
        days={getMonthGrid(choice.month)}
        month={choice.month}
        today={today}
        minimumDay={minimumDay}
        selectedDay={choice.day}
        onPressDay={day => choose(day, {})}
      />
      {choice.wheelOpen && (
        <>
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={t('a11y.closeTimePicker')}
            onPress={closeWheel}
            style={styles.wheelBackdrop}
          />
          <View style={styles.wheel}>
            <TimePickerPopover timeValue={choice.time} onChange={time => change({time})} />
          </View>
        </>
      )}
      {showTime && (
        <TimeFooter
          choice={choice}
          onChange={change}
          onDone={() =>
            onSelectDate(
              choice.hasTime ? atTime(choice.day, choice.time) : startOfDay(choice.day),
              choice.hasTime,
            )
          }
        />
      )}
    </View>
  )
}

interface TimeFooterProps {
  choice: Choice
  /**
   * Takes just the fields that change; the rest of the choice is kept.
   */
  onChange: (changes: Partial<Choice>) => void
  onDone: () => void
}

/**
 * Keeps no state of its own. The chip has two roles: without a time it sets one and opens the
 * wheel, and with a time it toggles the wheel. Clearing leaves the old `time` in the choice, but
 * the next press on the chip overwrites it with a fresh quarter hour, so a cleared time does not
 * come back.
 */
function TimeFooter({choice, onChange, onDone}: TimeFooterProps) {
  const themed = useThemedStyles(contentStyles)
  const colors = useColors()
  const {t} = useTranslation()
  const {hasTime, time, wheelOpen} = choice
  return (
    <View style={themed.footer}>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={hasTime ? t('a11y.changeTime', {time}) : t('dates.addTime')}
        aria-expanded={wheelOpen}
        hitSlop={{top: 6, bottom: 8}}
        onPress={() =>
          onChange(
            hasTime
              ? {wheelOpen: !wheelOpen}
              : {hasTime: true, time: getNextQuarterTime(), wheelOpen: true},
          )
        }
        style={({pressed}) => [themed.timeChip, pressed && styles.pressed]}
      >
        <Clock size={14} color={hasTime ? colors.ink : colors.muted} />
        <Text numberOfLines={1} style={[themed.time, hasTime && themed.timeSet]}>
          {hasTime ? time : t('dates.noTime')}
        </Text>
      </Pressable>
      {hasTime && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={t('a11y.clearTime')}
          hitSlop={6}
          onPress={() => onChange({hasTime: false, wheelOpen: false})}
          style={({pressed}) => [styles.clearTime, pressed && styles.pressed]}
        >
          <X size={14} color={colors.muted} />
        </Pressable>
      )}
      <Button
        label={t('common.done')}
        accessibilityLabel={t('a11y.saveDateTime')}
        hitSlop={{top: 6, bottom: 8}}
        pressedOpacity={0.7}
        onPress={onDone}
        style={styles.done}
        labelStyle={styles.doneLabel}
      />
    </View>
  )
}

/**
 * The wheel's bottom offset clears the footer: 30 for the chip plus 7 of top padding makes 37, and
 * the hairline border takes up the rest.
 */
const styles = StyleSheet.create({
  quickDays: {flexDirection: 'row', flexWrap: 'wrap', gap: 6, marginBottom: 6},
  pressed: {opacity: 0.7},
  // Covers the whole card, including its padding.
  wheelBackdrop: {
    position: 'absolute',
    top: -10,
    right: -10,
    bottom: -10,
    left: -10,
    cursor: 'auto',
  },
  wheel: {position: 'absolute', left: 0, bottom: 38},
  done: {height: 30, minHeight: 0, marginLeft: 'auto', paddingVertical: 0, borderRadius: 15},
  doneLabel: {fontSize: 13},
  clearTime: {width: 28, height: 30, alignItems: 'center', justifyContent: 'center'},
})

/**
 * Kept apart from `styles` because these depend on the palette. `timeSet` must follow `time` in
 * the style array to override its muted colour.
 */
const contentStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    footer: {
      marginTop: 6,
      paddingTop: 7,
      flexDirection: 'row',
      flexWrap: 'wrap',
      alignItems: 'center',
      rowGap: 6,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    timeChip: {
      height: 30,
      flexShrink: 1,
      paddingHorizontal: 10,
      borderRadius: 15,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 6,
      backgroundColor: colors.cream,
    },
    time: {
      flexShrink: 1,
      fontSize: 13,
      fontWeight: '500',
      fontVariant: ['tabular-nums'],
      color: colors.muted,
    },
    timeSet: {color: colors.ink},
  })
