/*
 * Draws the cards that replace the booking page's content while a link is opening, when it can't
 * be used and after a booking. Small wrappers choose the icon, tone and wording, and one shared
 * card does the drawing. A card without an icon shows a spinner, which is how the loading state is
 * expressed. The error card adds a button to try again, and the success card may add one that
 * opens the call.
 */
import type {LucideIcon} from 'lucide-react-native'
import Check from 'lucide-react-native/icons/check'
import CircleAlert from 'lucide-react-native/icons/circle-alert'
import CircleCheck from 'lucide-react-native/icons/circle-check'
import CircleX from 'lucide-react-native/icons/circle-x'
import type {ReactNode} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {openUntrustedUrl} from '@/platform/openUntrustedUrl'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AccentButton} from './AccentButton'
import type {BookingConfirmation, BookingLink, BookingSlot} from './api'
import {formatSlotDay, formatSlotTime} from './bookingTime'
import {bookingCopy} from './copy'

interface StateCardProps {
  /**
   * Leaving it out means that work is in progress, so the card shows a spinner instead.
   */
  icon?: LucideIcon
  /**
   * Each tone must exist in the palette as a pair: 'rose' uses `colors.roseSoft` for the circle
   * and `colors.rose` for the icon.
   */
  tone?: 'green' | 'rose' | 'amber'
  title?: string
  text: string
  children?: ReactNode
}

/** Message that replaces the page's content: loading, error, unavailable or success. */
function StateCard({icon: Icon, tone = 'amber', title, text, children}: StateCardProps) {
  const styles = useThemedStyles(stateStyles)
  const colors = useColors()
  // The polite live region lets a screen reader announce changed text without interrupting what it
  // is reading.
  return (
    <View aria-live="polite" style={styles.card}>
      {Icon ? (
        <View style={[styles.icon, {backgroundColor: colors[`${tone}Soft`]}]}>
          <Icon size={26} color={colors[tone]} />
        </View>
      ) : (
        <ActivityIndicator size="large" color={colors.muted} />
      )}
      {title !== undefined && (
        <Text accessibilityRole="header" style={styles.title}>
          {title}
        </Text>
      )}
      <Text style={styles.text}>{text}</Text>
      {children}
    </View>
  )
}

export const LoadingState = () => <StateCard text={bookingCopy.opening} />

/**
 * The title is fixed, while the text is the caller's own error message.
 */
export const ErrorState = ({text, onRetry}: {text: string; onRetry: () => void}) => (
  <StateCard icon={CircleAlert} tone="rose" title={bookingCopy.openFailedTitle} text={text}>
    <AccentButton label={bookingCopy.tryAgain} onPress={onRetry} />
  </StateCard>
)

/**
 * Separates a link that was used up by a booking from one that is unavailable for another reason.
 * Neither card sets a tone, so both get the default amber.
 */
export const UnavailableState = ({isBooked}: {isBooked: boolean}) =>
  isBooked ? (
    <StateCard
      icon={CircleCheck}
      title={bookingCopy.alreadyBooked}
      text={bookingCopy.oneTimeUsed}
    />
  ) : (
    <StateCard icon={CircleX} title={bookingCopy.linkGone} text={bookingCopy.askForNewLink} />
  )

interface SuccessStateProps {
  link: BookingLink
  slot: BookingSlot
  confirmation: BookingConfirmation
}

/**
 * Describes the booking from the slot stored with the confirmation rather than from the model's
 * current selection.
 */
export function SuccessState({link, slot, confirmation}: SuccessStateProps) {
  // A constant, so the null check below still holds for TypeScript inside the `onPress` callback.
  const {joinUrl} = confirmation.event
  // The time and the day are both formatted in the link's time zone, so they can't end up on
  // different dates around midnight.
  const time = bookingCopy.atTime(formatSlotTime(slot.startAt, link.timezone))
  const day = formatSlotDay(slot.startAt, link.timezone)
  // The guest may be in another time zone, so include the day and the owner's time zone.
  const when = link.timezone ? `${time}, ${day} (${link.timezone})` : `${time}, ${day}`
  // The two parts of the text are joined without a space, so any separator must come from the copy
  // functions. The button needs both a link of type 'call' and a join URL; other bookings show
  // just the text.
  return (
    <StateCard
      icon={Check}
      tone="green"
      title={bookingCopy.confirmed}
      text={`${bookingCopy.bookedFor(link.title)}${when}.`}
    >
      {link.type === 'call' && joinUrl !== null && (
        <AccentButton
          role="link"
          label={bookingCopy.openCallLink}
          onPress={() => openUntrustedUrl(joinUrl)}
        />
      )}
    </StateCard>
  )
}

/**
 * The card takes the full width up to 500 and is centred beyond that. The icon's radius of 28 is
 * half its size of 56, which makes it a circle.
 */
const stateStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      width: '100%',
      maxWidth: 500,
      marginTop: 40,
      alignSelf: 'center',
      alignItems: 'center',
      gap: 14,
      paddingHorizontal: 24,
      paddingVertical: 32,
      borderRadius: radii.xl,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    icon: {
      width: 56,
      height: 56,
      borderRadius: 28,
      alignItems: 'center',
      justifyContent: 'center',
    },
    title: {
      fontSize: 21,
      lineHeight: 27,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    text: {fontSize: 15, lineHeight: 22, textAlign: 'center', color: colors.muted},
  })
