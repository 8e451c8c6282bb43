/*
 * Builds the page that a guest sees after opening a booking link. The slug from the route goes to
 * `usePublicBooking`, and the page is drawn from the model it returns. The content depends on
 * checks in a fixed order: loading, load error, unavailable link, finished booking, and finally
 * the choice of a time with the guest form. The times and the form share the model, so a slot
 * chosen in one appears in the other. The brand row stays above the content in every case.
 */
import {useLocalSearchParams} from 'expo-router'
import CalendarDays from 'lucide-react-native/icons/calendar-days'
import Phone from 'lucide-react-native/icons/phone'
import Sparkles from 'lucide-react-native/icons/sparkles'
import {KeyboardAvoidingView, ScrollView, StyleSheet, useWindowDimensions, View} from 'react-native'
import {SafeAreaView} from 'react-native-safe-area-context'
import {firstRouteParam} from '@/platform/routeParameter'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TITLE_MAX_FONT_SCALE, useLargeText} from '@/ui/useLargeText'
import {BOOKING_ACCENT, ON_BOOKING_ACCENT} from './AccentButton'
import type {BookingLink} from './api'
import {bookingCopy} from './copy'
import {PublicBookingForm} from './PublicBookingForm'
import {ErrorState, LoadingState, SuccessState, UnavailableState} from './PublicBookingStates'
import {PublicBookingTimes} from './PublicBookingTimes'
import {type PublicBookingModel, usePublicBooking} from './usePublicBooking'

/**
 * Window width from which the times and the form stand side by side; at 799 they are still
 * stacked.
 */
const WIDE_LAYOUT_MIN_WIDTH = 800

/** Public page of a booking link. Works without an account. */
export function PublicBookingScreen() {
  const styles = useThemedStyles(screenStyles)
  // A route parameter in expo-router can be a string or an array of strings, so it is reduced to
  // one value before the hook gets it.
  const model = usePublicBooking(firstRouteParam(useLocalSearchParams().slug))
  return (
    <SafeAreaView style={styles.screen}>
      <KeyboardAvoidingView behavior="padding" style={styles.fill}>
        <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={styles.page}>
          <View style={styles.column}>
            <View style={styles.brand}>
              <View style={styles.mark}>
                <Sparkles size={18} color={ON_BOOKING_ACCENT} />
              </View>
              <Text style={styles.name}>Tandeo</Text>
            </View>
            <PageContent model={model} />
          </View>
        </ScrollView>
      </KeyboardAvoidingView>
    </SafeAreaView>
  )
}

/**
 * Picks the content by a chain of early returns, so each check can rely on those before it.
 * Changing their order changes what the guest sees.
 */
function PageContent({model}: {model: PublicBookingModel}) {
  // Has to stay above the early returns, because hooks must run in the same order on each render.
  // The hook also renders again when the window is resized or rotated.
  const isWide = useWindowDimensions().width >= WIDE_LAYOUT_MIN_WIDTH
  const {link, linkLoad, booked} = model
  // Checked before the error, so that loading takes precedence over an error still held by the
  // model.
  if (linkLoad.isLoading) return <LoadingState />
  if (linkLoad.error !== null) {
    return <ErrorState text={linkLoad.error} onRetry={() => void linkLoad.load()} />
  }
  // Covers a model that is neither loading nor failed but has no link, and lets the code below
  // treat `link` as present.
  if (!link) return null
  // Comes before the `booked` check, so the success card appears only while the model's link still
  // reads 'active'. If the model changed the status to 'booked' after the guest's own booking,
  // this card would replace the confirmation.
  if (link.status !== 'active') return <UnavailableState isBooked={link.status === 'booked'} />
  // The spread supplies the booked slot and its confirmation as props.
  if (booked) return <SuccessState link={link} {...booked} />
  // On a narrow window `isWide && …` is false, which a style ignores. The views themselves stay in
  // place, so crossing the width limit changes only styles and doesn't remount the times or the
  // form.
  return (
    <>
      <LinkHeader link={link} />
      <View style={isWide ? layout.wide : layout.narrow}>
        <View style={isWide && layout.times}>
          <PublicBookingTimes model={model} link={link} />
        </View>
        <View style={isWide && layout.form}>
          <PublicBookingForm model={model} link={link} />
        </View>
      </View>
    </>
  )
}

function LinkHeader({link}: {link: BookingLink}) {
  const styles = useThemedStyles(screenStyles)
  const {amber} = useColors()
  // With large text the icon moves above the words, which leaves them the full width.
  const isLarge = useLargeText()
  const {type, title, description, durationMinutes, timezone} = link
  const isCall = type === 'call'
  const Icon = isCall ? Phone : CalendarDays
  const kind = isCall ? bookingCopy.publicCall : bookingCopy.publicEvent
  // The description and the time zone are tested for truthiness, so null and an empty string both
  // leave the line out.
  return (
    <View style={[styles.header, isLarge && layout.largeHeader]}>
      <View style={styles.icon}>
        <Icon size={22} color={amber} />
      </View>
      <View style={isLarge ? layout.largeWords : layout.words}>
        <Text style={styles.kind}>
          {`${kind} · ${bookingCopy.durationMinutesLong(durationMinutes)}`}
        </Text>
        <TruncatedText
          accessibilityRole="header"
          maxFontSizeMultiplier={TITLE_MAX_FONT_SCALE}
          style={styles.title}
        >
          {title}
        </TruncatedText>
        {description ? <Text style={styles.text}>{description}</Text> : null}
        {timezone ? <Text style={styles.text}>{bookingCopy.timezoneLabel(timezone)}</Text> : null}
      </View>
    </View>
  )
}

/**
 * The wide columns share the width 1.1 to 0.9. In an 800 wide window without side insets, 32 of
 * page padding and a gap of 16 leave 752, which makes about 414 for the times and 338 for the
 * form, just above its minimum of 320. `largeWords` omits `flex: 1` because in a column that would
 * control the height instead of the width.
 */
const layout = StyleSheet.create({
  words: {flex: 1, minWidth: 0, gap: 4},
  largeHeader: {flexDirection: 'column'},
  largeWords: {gap: 4},
  narrow: {gap: 16},
  wide: {flexDirection: 'row', alignItems: 'flex-start', gap: 16},
  times: {flex: 1.1, minWidth: 0},
  form: {flex: 0.9, minWidth: 320},
})

const screenStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    screen: {flex: 1, backgroundColor: colors.background},
    fill: {flex: 1},
    page: {flexGrow: 1, alignItems: 'center', paddingHorizontal: 16, paddingVertical: 20},
    column: {width: '100%', maxWidth: 1080, gap: 20},
    brand: {flexDirection: 'row', alignItems: 'center', gap: 10},
    mark: {
      width: 32,
      height: 32,
      borderRadius: 10,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: BOOKING_ACCENT,
    },
    name: {fontSize: 18, lineHeight: 24, fontWeight: '600', color: colors.ink},
    header: {flexDirection: 'row', gap: 14},
    icon: {
      width: 48,
      height: 48,
      borderRadius: radii.lg,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.amberSoft,
    },
    kind: {
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '600',
      letterSpacing: 0.6,
      textTransform: 'uppercase',
      color: colors.muted,
    },
    title: {fontSize: 26, lineHeight: 32, fontWeight: '600', color: colors.ink},
    text: {fontSize: 15, lineHeight: 21, color: colors.muted},
  })
