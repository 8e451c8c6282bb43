/*
 * Draws the card in which a guest checks the selected time, enters a name, an email address and a
 * comment, and confirms the booking. The form keeps no state: each edit goes to the model through
 * `editGuest` and comes back as the field's `value`. The same model serves the time picker, which
 * is how the slot chosen there appears at the top of this card. Submitting, its progress and the
 * message above the button also come from the model.
 */
import Clock from 'lucide-react-native/icons/clock'
import type {ComponentProps} from 'react'
import {StyleSheet, View} from 'react-native'
import {AUTO_GROW_INPUT_STYLE, Text, TextInput} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AccentButton} from './AccentButton'
import type {BookingLink} from './api'
import {BookingCard, InlineError} from './BookingCard'
import {formatSlotTime} from './bookingTime'
import {bookingCopy} from './copy'
import type {PublicBookingModel} from './usePublicBooking'

interface PublicBookingFormProps {
  model: PublicBookingModel
  /**
   * Supplies the time zone and the duration for the line with the selected time.
   */
  link: BookingLink
}

/** Guest details and confirmation of the selected time. */
export function PublicBookingForm({model, link}: PublicBookingFormProps) {
  const styles = useThemedStyles(formStyles)
  const {amber} = useColors()
  // `slot` is empty until a time has been chosen; the card then shows a hint in place of the time.
  const {slot, guest, editGuest, message, isSubmitting, submit} = model
  // Each field sends an object with just its own key, such as `editGuest({email})`, so the other
  // two values aren't part of the edit. The email field turns off capitalization because text
  // inputs capitalize the first letter of a sentence by default.
  return (
    <BookingCard title={bookingCopy.confirmTime}>
      {slot ? (
        <View style={styles.chosen}>
          <Clock size={18} color={amber} />
          <Text style={styles.time}>
            {`${formatSlotTime(slot.startAt, link.timezone)} · ${bookingCopy.durationMinutesLong(link.durationMinutes)}`}
          </Text>
        </View>
      ) : (
        <Text style={styles.hint}>{bookingCopy.pickTimeLeft}</Text>
      )}
      <Text accessibilityRole="header" style={styles.heading}>
        {bookingCopy.guestDetails}
      </Text>
      <GuestField
        label={bookingCopy.guestName}
        placeholder={bookingCopy.guestNamePlaceholder}
        maxLength={120}
        autoComplete="name"
        value={guest.name}
        onChangeText={name => editGuest({name})}
      />
      <GuestField
        label={bookingCopy.guestEmail}
        placeholder={bookingCopy.guestEmailPlaceholder}
        maxLength={254}
        autoComplete="email"
        inputMode="email"
        autoCapitalize="none"
        value={guest.email}
        onChangeText={email => editGuest({email})}
      />
      <GuestField
        label={bookingCopy.guestComment}
        placeholder={bookingCopy.guestCommentPlaceholder}
        maxLength={1000}
        multiline
        value={guest.comment}
        onChangeText={comment => editGuest({comment})}
      />
      {message !== null && <InlineError text={message} />}
      <AccentButton label={bookingCopy.confirmBooking} loading={isSubmitting} onPress={submit} />
      <Text style={styles.disclaimer}>{bookingCopy.bookingDisclaimer}</Text>
    </BookingCard>
  )
}

/**
 * Passes everything but `label` on to the input. The label is used twice, as visible text and as
 * the accessibility label, since a separate `Text` isn't tied to the input on native platforms.
 * Props after the spread win, so a `style` given by a caller would be replaced.
 */
function GuestField({label, ...input}: {label: string} & ComponentProps<typeof TextInput>) {
  const styles = useThemedStyles(formStyles)
  const {faint} = useColors()
  // For a single-line field `input.multiline` is undefined, which a style array ignores. For the
  // comment, `lines` comes after `input`, so its minimum height of 68 replaces 46.
  return (
    <View style={styles.field}>
      <Text style={styles.label}>{label}</Text>
      <TextInput
        {...input}
        accessibilityLabel={label}
        placeholderTextColor={faint}
        style={[styles.input, input.multiline && [styles.lines, AUTO_GROW_INPUT_STYLE]]}
      />
    </View>
  )
}

/**
 * The hint is 10 + 20 + 10 = 40 high, the same as the selected time on one line, so a change to
 * one padding or line height needs the same change in the other. The comment field has room for
 * two lines: 2 × 21, plus 24 of padding and 2 of border, makes 68. `textAlignVertical` keeps its
 * text at the top on Android.
 */
const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chosen: {
      paddingHorizontal: 12,
      paddingVertical: 10,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      borderRadius: radii.md,
      backgroundColor: colors.amberSoft,
    },
    time: {flexShrink: 1, fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    // As tall as the selected time, so that the form below doesn't move.
    hint: {paddingVertical: 10, fontSize: 14, lineHeight: 20, color: colors.muted},
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '600', color: colors.ink},
    field: {gap: 6},
    label: {fontSize: 13, lineHeight: 18, fontWeight: '500', color: colors.muted},
    input: {
      minHeight: 46,
      paddingHorizontal: 13,
      borderRadius: radii.md,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      fontSize: 15,
      color: colors.ink,
    },
    lines: {
      minHeight: 68,
      paddingTop: 12,
      paddingBottom: 12,
      lineHeight: 21,
      textAlignVertical: 'top',
    },
    disclaimer: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.muted},
  })
