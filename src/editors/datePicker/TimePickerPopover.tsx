/*
 * Shows an hour wheel and a minute wheel that both edit the same "HH:mm" string. Every step from
 * either wheel becomes a number of minutes for `move`, which shifts the whole time and reports it
 * at once. The parent stores the result and passes it back as `timeValue`, from which the visible
 * rows are derived.
 */
import {useLayoutEffect, useRef} from 'react'
import {StyleSheet, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {shiftTime} from './pickerDays'
import {TIME_WHEEL_ROW_HEIGHT} from './timeWheel'
import {TimeWheelColumn} from './TimeWheelColumn'

interface TimePickerPopoverProps {
  /** "HH:mm". */
  timeValue: string
  /**
   * Called for each step while the wheel is still turning, not once at the end.
   */
  onChange: (time: string) => void
}

const MINUTE_STEP = 5

/** Selects a time with two wheels. Minutes carry over into hours, and hours continue past midnight. */
export function TimePickerPopover({timeValue, onChange}: TimePickerPopoverProps) {
  const themed = useThemedStyles(cardStyles)
  const {t} = useTranslation()
  // A fast drag can change the time again before the previous change has rendered.
  const latest = useRef(timeValue)
  // Brings the ref back in line with the parent after a render, before the next paint. Without it,
  // later steps would ignore a time set from outside.
  useLayoutEffect(() => {
    latest.current = timeValue
  }, [timeValue])
  // Starts from the ref, not the prop. Two quick steps of 5 from "10:00" give "10:05" and "10:10";
  // based on the prop, both would give "10:05".
  const move = (minutes: number) => {
    latest.current = shiftTime(latest.current, minutes)
    onChange(latest.current)
  }

  // Cuts the hour out of the shifted time, so the neighbours wrap: at "00:30" the rows read 23, 00
  // and 01.
  const hourAfter = (hours: number) => shiftTime(timeValue, 60 * hours).slice(0, 2)
  // Skips the hour and the colon. At "10:55" the next minute row reads 00, and the hour wheel
  // follows once the step is made.
  const minuteAfter = (minutes: number) => shiftTime(timeValue, minutes).slice(3)
  return (
    <View style={themed.card}>
      <View style={themed.band} />
      <View style={styles.wheels}>
        <TimeWheelColumn
          testID="time-wheel-hours"
          accessibilityLabel={t('a11y.hours')}
          previousValue={hourAfter(-1)}
          value={hourAfter(0)}
          nextValue={hourAfter(1)}
          onIncrement={() => move(60)}
          onDecrement={() => move(-60)}
          onSwipe={steps => move(60 * steps)}
        />
        <Text style={themed.colon}>:</Text>
        <TimeWheelColumn
          testID="time-wheel-minutes"
          accessibilityLabel={t('a11y.minutes')}
          previousValue={minuteAfter(-MINUTE_STEP)}
          value={minuteAfter(0)}
          nextValue={minuteAfter(MINUTE_STEP)}
          onIncrement={() => move(MINUTE_STEP)}
          onDecrement={() => move(-MINUTE_STEP)}
          onSwipe={steps => move(MINUTE_STEP * steps)}
        />
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  wheels: {
    height: 3 * TIME_WHEEL_ROW_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 10,
    overflow: 'hidden',
  },
})

/**
 * The band marks the middle row. It is positioned absolutely, so the card's padding of 8 must be
 * added to one row height by hand; change both together.
 */
const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      ...pickerCard(colors),
      width: 184,
      height: 120,
      paddingVertical: 8,
      borderRadius: 16,
    },
    band: {
      position: 'absolute',
      top: 8 + TIME_WHEEL_ROW_HEIGHT,
      left: 10,
      right: 10,
      height: TIME_WHEEL_ROW_HEIGHT,
      borderRadius: 10,
      backgroundColor: colors.cream,
    },
    colon: {fontSize: 18, fontWeight: '600', color: colors.ink},
  })
