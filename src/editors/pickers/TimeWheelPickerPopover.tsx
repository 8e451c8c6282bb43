/*
 * Edits a time range with one pair of wheels that is shared by the start and the end; the tabs
 * decide which of them the wheels change. Wheel movements and presets update a local copy of the
 * range, and the parent receives it only when "Done" is pressed. Next to the range, the state
 * holds the duration to keep while a wheel turns, which is taken anew from the range when the
 * wheel rests. New `start` or `end` props replace the local copy.
 */
import {useState} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useTranslation} from '@/i18n/i18n'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Button} from '@/ui/kit/Button'
import {PICKER_MAX_FONT_SCALE, pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {
  type TimeRange,
  getTimeRangeDuration,
  getTimeRangeTexts,
  parseTimeRange,
  type TimeRangeEndpoint,
  setTimeRangeDuration,
  moveTimeRangeEndpoint,
} from './timeRange'
import {WheelColumn} from './WheelColumn'

interface TimeWheelPickerPopoverProps {
  /** "HH:mm". Defaults to 09:00. */
  start?: string | null
  end?: string | null
  /** Whether an `end` before the start is on the next day. Otherwise it is ignored. */
  mayPassMidnight?: boolean
  onDone: (range: {start: string; end: string}) => void
  onCancel: () => void
}

/**
 * An end on the next day also uses these 24 rows, since its hour is reduced to 0–23 for display.
 */
const HOURS = Array.from({length: 24}, (_, hour) => hour)
/**
 * Steps of 5 from 0 to 55. A time with another minute, such as 7, has no row, so `WheelColumn`
 * highlights none for it.
 */
const MINUTES = Array.from({length: 12}, (_, step) => 5 * step)

const PRESETS = [
  {minutes: 15, labelKey: 'duration.m15'},
  {minutes: 30, labelKey: 'duration.m30'},
  {minutes: 60, labelKey: 'duration.h1'},
  {minutes: 90, labelKey: 'duration.h1_5'},
  {minutes: 120, labelKey: 'duration.h2'},
] as const

/**
 * Returns the range with its current duration. Changing the start keeps this duration, even if the wheel passes times
 * near midnight at which the range is shortened.
 */
const withDuration = (range: TimeRange) => ({range, duration: getTimeRangeDuration(range)})

/** Selects a start and an end time. */
export function TimeWheelPickerPopover({
  start,
  end,
  mayPassMidnight,
  onDone,
  onCancel,
}: TimeWheelPickerPopoverProps) {
  const themed = useThemedStyles(cardStyles)
  const colors = useColors()
  const {t} = useTranslation()
  // Limits the width of the card: a window 320 wide gives 296, and from 344 upwards the card stays
  // at 320.
  const window = useWindowDimensions()
  const isLarge = useLargeText()
  const [active, setActive] = useState<TimeRangeEndpoint>('start')

  const given = parseTimeRange(start, end, mayPassMidnight)
  // Only the range is read for rendering. The stored duration is used inside the updates, through
  // `last.duration`.
  const [{range}, setChoice] = useState(() => withDuration(given))
  const [shown, setShown] = useState(given)
  // Compares the two times and not the objects, so a rerender of the parent with the same props
  // doesn't discard what the user has selected.
  if (shown.start !== given.start || shown.end !== given.end) {
    setShown(given)
    setChoice(withDuration(given))
  }

  // Describes the range as shown now, so it can differ from the stored duration while a wheel is
  // turning. It marks the matching preset, and 0 disables "Done".
  const duration = getTimeRangeDuration(range)
  const time = range[active]
  // Times are minutes from midnight and can run past 1440: 1470 gives hour 24 % 24 = 0 and minute
  // 30.
  const [hour, minute] = [Math.floor(time / 60) % 24, time % 60]
  // The wheels can report several rows before the next render, so each change builds on the last
  // state and not on the rendered range. The hours wheel keeps the minute, and the minutes wheel
  // keeps the rest: 1470 with minute 45 becomes 1470 - 30 + 45 = 1485.
  const changeTime = (change: (time: number) => number) =>
    setChoice(last => ({
      ...last,
      range: moveTimeRangeEndpoint(last.range, active, change(last.range[active]), last.duration),
    }))
  const wheelProps = {
    // `WheelColumn` reports a new value before it reports the rest, so this sees the final range.
    // If the range was shortened, the shorter duration is the one kept from here on.
    onRest: () => setChoice(last => withDuration(last.range)),
    incrementAccessibilityLabel: t('a11y.increase'),
    decrementAccessibilityLabel: t('a11y.decrease'),
  }

  // Called as a function and not rendered as a component. A component defined here would be a new
  // type on each render, and React would remount the tab.
  const tab = (which: TimeRangeEndpoint) => {
    const isActive = which === active
    return (
      <Pressable
        accessibilityRole="tab"
        aria-selected={isActive}
        onPress={() => setActive(which)}
        style={({pressed}) => [themed.tab, isActive && themed.tabActive, pressed && styles.pressed]}
      >
        <Text numberOfLines={1} style={[themed.tabLabel, isActive && themed.onActive]}>
          {t(`duration.${which}`)}
        </Text>
        <Text style={[themed.tabTime, isActive && themed.onActive]}>
          {getTimeRangeTexts(range)[which]}
        </Text>
      </Pressable>
    )
  }

  // The wheels have `active` as their key, so changing the tab mounts new columns at the other
  // time. An old column that was still scrolling ignores its late events once unmounted and can't
  // change the wrong endpoint.
  return (
    <View style={[themed.card, {width: Math.min(320, window.width - 24)}]}>
      <View accessibilityRole="tablist" style={styles.tabs}>
        {tab('start')}
        <Text aria-hidden style={themed.arrow}>
          →
        </Text>
        {tab('end')}
      </View>

      <View key={active} style={styles.wheels}>
        <WheelColumn
          {...wheelProps}
          accessibilityLabel={`${t('a11y.hours')}: ${hour}`}
          values={HOURS}
          selected={hour}
          onChange={next => changeTime(last => next * 60 + (last % 60))}
        />
        <Text style={themed.colon}>:</Text>
        <WheelColumn
          {...wheelProps}
          accessibilityLabel={`${t('a11y.minutes')}: ${minute}`}
          values={MINUTES}
          selected={minute}
          onChange={next => changeTime(last => last - (last % 60) + next)}
        />
      </View>

      <View style={styles.presets}>
        {PRESETS.map(({minutes, labelKey}) => {
          // Needs an exact match: a range of 45 minutes highlights no preset.
          const isCurrent = minutes === duration
          return (
            <Pressable
              key={minutes}
              accessibilityRole="button"
              {...selectedButtonProps(isCurrent)}
              onPress={() => {
                // The preset's range also sets the stored duration, so moving the start afterwards
                // keeps it.
                setChoice(last => withDuration(setTimeRangeDuration(last.range, minutes)))
                // Shows the end of the resulting range in the wheels.
                setActive('end')
              }}
              style={({pressed}) => [
                themed.preset,
                isCurrent && themed.presetCurrent,
                pressed && styles.pressed,
              ]}
            >
              <Text
                numberOfLines={2}
                maxFontSizeMultiplier={PICKER_MAX_FONT_SCALE}
                style={themed.presetLabel}
              >
                {t(labelKey)}
              </Text>
            </Pressable>
          )
        })}
      </View>

      <View style={styles.actions}>
        <Button
          tone="plain"
          label={t('common.cancel')}
          pressedOpacity={0.7}
          onPress={onCancel}
          ink={colors.ink}
          style={[styles.action, isLarge && styles.wide, {backgroundColor: colors.cream}]}
          labelStyle={styles.cancelLabel}
        />
        <Button
          label={t('common.done')}
          disabled={duration === 0}
          disabledOpacity={1}
          pressedOpacity={0.7}
          onPress={() => onDone(getTimeRangeTexts(range))}
          ink={duration === 0 ? colors.muted : colors.surface}
          style={[
            styles.action,
            styles.done,
            isLarge && styles.wide,
            {backgroundColor: duration === 0 ? colors.creamStrong : colors.ink},
          ]}
          labelStyle={styles.doneLabel}
        />
      </View>
    </View>
  )
}

/**
 * With a basis of 0, the growth factors 1 and 2 give "Cancel" a third and "Done" two thirds of the
 * space. With the basis `auto`, each button starts at its content width and only the remaining
 * space is divided 1 to 2.
 */
const styles = StyleSheet.create({
  tabs: {flexDirection: 'row', alignItems: 'center', gap: 8},
  wheels: {flexDirection: 'row', alignItems: 'center', justifyContent: 'center', gap: 12},
  presets: {flexDirection: 'row', gap: 4},
  actions: {flexDirection: 'row', gap: 8},
  action: {
    flexGrow: 1,
    flexShrink: 1,
    flexBasis: 0,
    minHeight: 42,
    paddingHorizontal: 0,
    borderRadius: 12,
  },
  done: {flexGrow: 2},
  // With large text, a third of the row is too narrow for the label.
  wide: {flexBasis: 'auto'},
  cancelLabel: {fontSize: 13, fontWeight: '500'},
  doneLabel: {fontSize: 13},
  pressed: {opacity: 0.7},
})

/**
 * These styles depend on the palette. `minWidth: 0` lets tabs and presets become narrower than
 * their text, and the tabular digits keep a time's width steady while the wheels turn.
 */
const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), gap: 10},
    tab: {
      flex: 1,
      minWidth: 0,
      minHeight: 48,
      paddingVertical: 5,
      borderRadius: 14,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    tabActive: {backgroundColor: colors.ink},
    tabLabel: {fontSize: 11, fontWeight: '500', color: colors.muted},
    tabTime: {fontSize: 16, fontWeight: '600', fontVariant: ['tabular-nums'], color: colors.ink},
    onActive: {color: colors.surface},
    arrow: {fontSize: 16, color: colors.muted},
    colon: {fontSize: 20, fontWeight: '500', color: colors.ink},
    preset: {
      flex: 1,
      minWidth: 0,
      minHeight: 40,
      paddingHorizontal: 2,
      borderRadius: 10,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    presetCurrent: {backgroundColor: colors.amberSoft},
    presetLabel: {fontSize: 11, fontWeight: '500', textAlign: 'center', color: colors.ink},
  })
