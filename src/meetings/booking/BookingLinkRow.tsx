/*
 * Renders one booking link of the owner's list as a card with its title, status, details, public
 * address and actions. The card keeps no state of its own: it derives what it shows from the link
 * and the `deactivating` flag, and reports presses through three callbacks. Whether the status is
 * 'active' decides the card's opacity, the pill's tone and which actions can be used. The card and
 * its action buttons take their styles from the same palette-based factory at the end.
 */
import Ban from 'lucide-react-native/icons/ban'
import CalendarDays from 'lucide-react-native/icons/calendar-days'
import Copy from 'lucide-react-native/icons/copy'
import Phone from 'lucide-react-native/icons/phone'
import Share2 from 'lucide-react-native/icons/share-2'
import {StyleSheet, View} from 'react-native'
import {Button, type ButtonProps} from '@/ui/kit/Button'
import {Pill} from '@/ui/kit/Pill'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {type BookingLink, getBookingLinkPublicUrl} from './api'
import {bookingCopy} from './copy'

interface BookingLinkRowProps {
  link: BookingLink
  /**
   * Concerns this link alone: the list sets it by comparing the id being disabled with the link's
   * id.
   */
  deactivating: boolean
  onCopy: () => void
  onShare: () => void
  onDeactivate: () => void
}

/**
 * Checks the status before the mode, so the mode matters only for a link that is neither booked
 * nor inactive. A booked 'one_time' link gets `bookingCopy.booked`, an active 'one_time' link gets
 * `oneTime`, and an active link of another mode gets `active`.
 */
function statusLabel({status, mode}: BookingLink): string {
  if (status === 'booked') return bookingCopy.booked
  if (status === 'inactive') return bookingCopy.inactive
  return mode === 'one_time' ? bookingCopy.oneTime : bookingCopy.active
}

export function BookingLinkRow({
  link,
  deactivating,
  onCopy,
  onShare,
  onDeactivate,
}: BookingLinkRowProps) {
  const styles = useThemedStyles(rowStyles)
  const colors = useColors()
  const {title, type, mode, durationMinutes, status} = link
  // Any status other than 'active' dims the card to 0.68, makes the pill neutral, disables Copy
  // and Share and removes Deactivate.
  const isActive = status === 'active'
  // Every type except 'call' falls back to the calendar icon, whereas the text for the type is
  // looked up by its exact key.
  const Icon = type === 'call' ? Phone : CalendarDays
  const {types, modes} = bookingCopy
  return (
    <View
      {...labeledGroupProps(title)}
      testID="booking-link"
      style={[styles.card, !isActive && styles.past]}
    >
      <View style={styles.head}>
        <View style={styles.icon}>
          <Icon size={18} color={colors.amber} />
        </View>
        <View style={styles.words}>
          <View style={styles.titleRow}>
            <TruncatedText numberOfLines={1} style={styles.title}>
              {title}
            </TruncatedText>
            <Pill label={statusLabel(link)} tone={isActive ? 'green' : 'neutral'} />
          </View>
          <Text style={styles.meta}>
            {bookingCopy.linkMeta(types[type], durationMinutes, modes[mode])}
          </Text>
        </View>
      </View>
      <TruncatedText numberOfLines={1} style={styles.address}>
        {getBookingLinkPublicUrl(link)}
      </TruncatedText>
      <View style={styles.actions}>
        <LinkAction icon={Copy} label={bookingCopy.copy} disabled={!isActive} onPress={onCopy} />
        <LinkAction
          icon={Share2}
          label={bookingCopy.share}
          disabled={!isActive}
          onPress={onShare}
        />
        {isActive && (
          <LinkAction
            icon={Ban}
            label={deactivating ? bookingCopy.deactivating : bookingCopy.deactivate}
            loading={deactivating}
            destructive
            onPress={onDeactivate}
          />
        )}
      </View>
    </View>
  )
}

/**
 * Borrows the types of the four picked props from the shared button, so they follow any change
 * made there.
 */
interface LinkActionProps extends Pick<ButtonProps, 'label' | 'icon' | 'loading' | 'onPress'> {
  disabled?: boolean
  destructive?: boolean
}

/**
 * Takes `destructive` out of the props because it only selects colours here and isn't passed to
 * `Button`. The fixed props follow the spread, so they win over any of the same name in `rest`.
 */
function LinkAction({destructive = false, ...rest}: LinkActionProps) {
  const styles = useThemedStyles(rowStyles)
  const {ink, rose} = useColors()
  // The style's minimum height of 36 plus a `hitSlop` of 4 above and 4 below gives a touch height
  // of at least 44.
  return (
    <Button
      {...rest}
      tone="plain"
      ink={destructive ? rose : ink}
      disabledOpacity={0.45}
      iconSize={15}
      hitSlop={{top: 4, bottom: 4}}
      style={[styles.action, destructive && styles.destructive]}
      labelStyle={styles.actionLabel}
    />
  )
}

/**
 * Takes the palette as an argument, so the colours follow the theme. `flex: 1` with `minWidth: 0`
 * lets a long title shrink and be truncated instead of pushing the pill out of the row.
 */
const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      padding: 16,
      gap: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
    },
    past: {opacity: 0.68},
    head: {flexDirection: 'row', alignItems: 'center', gap: 10},
    icon: {
      width: 36,
      height: 36,
      borderRadius: radii.md,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    words: {flex: 1, minWidth: 0},
    titleRow: {flexDirection: 'row', alignItems: 'center', gap: 8},
    title: {
      flex: 1,
      minWidth: 0,
      fontSize: 16,
      lineHeight: 21,
      fontWeight: '600',
      color: colors.ink,
    },
    meta: {fontSize: 13, lineHeight: 18, color: colors.muted},
    address: {fontSize: 13, lineHeight: 18, color: colors.muted},
    actions: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
    action: {
      minHeight: 36,
      paddingHorizontal: 12,
      gap: 6,
      borderRadius: radii.round,
      backgroundColor: colors.cream,
    },
    destructive: {backgroundColor: colors.roseSoft},
    actionLabel: {fontSize: 13, lineHeight: 18, fontWeight: '500'},
  })
