/*
 * Draws the card in which a guest picks a day and then a start time. Pressing a day calls
 * `chooseDay`, and the model delivers that day's slots through `times`. Until they arrive,
 * `isOfDay` is false and the slots on screen belong to another day, so they are dimmed and can't
 * be pressed. Pressing a current slot calls `chooseSlot`, and the booking form reads the result
 * from the same model.
 */
import {ActivityIndicator, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {BOOKING_ACCENT, ON_BOOKING_ACCENT} from './AccentButton'
import type {BookingLink} from './api'
import {BookingCard, InlineError} from './BookingCard'
import {formatDayLabels, formatSlotTime} from './bookingTime'
import {bookingCopy} from './copy'
import type {PublicBookingModel} from './usePublicBooking'

interface PublicBookingTimesProps {
  model: PublicBookingModel
  link: BookingLink
}

/** Selects a day and a free time on it. */
export function PublicBookingTimes({model, link}: PublicBookingTimesProps) {
  const styles = useThemedStyles(timesStyles)
  const {muted} = useColors()
  // `day` is the key of the selected day, while `times` describes the slots last delivered, which
  // may lag behind it.
  const {days, day, times, slot, chooseDay, chooseSlot} = model
  const {slots, isOfDay, isLoading, error} = times
  // The text for no free slots needs all four conditions. Without `isOfDay` and the loading check,
  // it could claim that a day is full before its slots are known; without the error check, it
  // would appear next to a failed load.
  return (
    <BookingCard title={bookingCopy.chooseDate}>
      <ScrollView
        horizontal
        role="radiogroup"
        aria-label={bookingCopy.chooseDate}
        showsHorizontalScrollIndicator={false}
        style={styles.dayScroll}
        contentContainerStyle={styles.days}
      >
        {days.map((key, place) => {
          // The labels depend on the day's position as well as its key, so filtering or reordering
          // `days` before this step could change them.
          const {primary, secondary} = formatDayLabels(key, place)
          const isChosen = key === day
          // The days form a radio group because one of them is selected at a time. The key
          // identifies the day for React too, so it must be unique in the list.
          return (
            <Pressable
              key={key}
              role="radio"
              aria-checked={isChosen}
              onPress={() => chooseDay(key)}
              style={({pressed}) => [
                styles.day,
                isChosen && styles.chosenDay,
                pressed && styles.pressed,
              ]}
            >
              <Text style={[styles.dayName, isChosen && styles.chosenDayName]}>{primary}</Text>
              <Text style={styles.date}>{secondary}</Text>
            </Pressable>
          )
        })}
      </ScrollView>
      <View style={styles.slotHeader}>
        <Text accessibilityRole="header" style={styles.heading}>
          {bookingCopy.freeSlots}
        </Text>
        {isLoading && <ActivityIndicator size="small" color={muted} />}
      </View>
      {error !== null && <InlineError text={error} onRetry={model.loadTimes} />}
      {isOfDay && !isLoading && error === null && slots.length === 0 && (
        <Text style={styles.none}>{bookingCopy.noSlots}</Text>
      )}
      {/* The previous day's times stay visible but disabled until the new ones are loaded. */}
      {slots.length > 0 && (
        <View style={[styles.slots, !isOfDay && styles.outdated]}>
          {slots.map(other => {
            // Compares start times rather than objects, so the selection survives a reload that
            // delivers new slot objects. Without a selected slot the right side is undefined and
            // no button is marked.
            const isChosen = other.startAt === slot?.startAt
            // Disabling outdated slots prevents a time of the previous day from being chosen under
            // the new one. The label uses the link's time zone, as the form and the confirmation
            // do, so the guest reads the same time in all three places.
            return (
              <Pressable
                key={other.startAt}
                role="button"
                aria-pressed={isChosen}
                disabled={!isOfDay}
                onPress={() => chooseSlot(other)}
                style={({pressed}) => [
                  styles.slot,
                  isChosen && styles.chosenSlot,
                  pressed && styles.pressed,
                ]}
              >
                <Text style={[styles.time, isChosen && styles.chosenTime]}>
                  {formatSlotTime(other.startAt, link.timezone)}
                </Text>
              </Pressable>
            )
          })}
        </View>
      )}
    </BookingCard>
  )
}

/**
 * The day list's margin of -16 widens it to the card's edges, and its content padding of 16 lines
 * the first day up with the rest again. `flexGrow: 0` is needed because a `ScrollView` grows by
 * default. Four slots at their minimum width take 4 × 67 + 3 × 8 = 292, so a wider minimum or gap
 * could reduce the number per line. The styles for chosen and pressed items come later in their
 * arrays and so override the base ones.
 */
const timesStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    // Cancels the card's padding: the list is cut off at the card's edge, which shows that it
    // scrolls.
    dayScroll: {marginHorizontal: -16, flexGrow: 0},
    days: {paddingHorizontal: 16, gap: 8},
    // Narrow enough to show all seven days on a tablet.
    day: {
      minWidth: 60,
      paddingHorizontal: 8,
      paddingVertical: 10,
      alignItems: 'center',
      gap: 2,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
    },
    chosenDay: {borderColor: BOOKING_ACCENT, backgroundColor: colors.amberSoft},
    dayName: {
      fontSize: 14,
      lineHeight: 19,
      fontWeight: '600',
      textTransform: 'capitalize',
      color: colors.ink,
    },
    chosenDayName: {color: colors.amber},
    date: {fontSize: 12, lineHeight: 16, color: colors.muted},
    slotHeader: {minHeight: 24, flexDirection: 'row', alignItems: 'center', gap: 10},
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    none: {paddingVertical: 8, fontSize: 14, lineHeight: 20, color: colors.muted},
    slots: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
    outdated: {opacity: 0.4},
    // Narrow enough for four per line on a small phone.
    slot: {
      minWidth: 67,
      minHeight: 44,
      paddingHorizontal: 8,
      alignItems: 'center',
      justifyContent: 'center',
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
    },
    chosenSlot: {borderColor: BOOKING_ACCENT, backgroundColor: BOOKING_ACCENT},
    pressed: {opacity: 0.72},
    time: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    chosenTime: {color: ON_BOOKING_ACCENT},
  })
