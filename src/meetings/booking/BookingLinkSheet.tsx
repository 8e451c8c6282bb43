/*
 * Shows the owner's booking links in a bottom sheet, with a refresh button, a form for a new link,
 * outcome messages and the list of existing links. One `useBookingLinks` model feeds all these
 * parts, so the results of creating, copying, sharing and deactivating appear in the same two
 * banners. Each of these actions goes through `showOutcome`, which waits for it and then scrolls
 * to the banners below the form. The scroll position comes from the form's measured layout, kept
 * in a ref.
 */
import {BottomSheetScrollView, type BottomSheetScrollViewMethods} from '@gorhom/bottom-sheet'
import Link2 from 'lucide-react-native/icons/link-2'
import RefreshCw from 'lucide-react-native/icons/refresh-cw'
import {type ReactNode, useRef} from 'react'
import {ActivityIndicator, Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {BottomSheet} from '@/ui/BottomSheet'
import {CountedHeading} from '@/ui/kit/CountedHeading'
import {StatusBanner} from '@/ui/kit/StatusBanner'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {BookingLinkForm} from './BookingLinkForm'
import {BookingLinkRow} from './BookingLinkRow'
import {bookingCopy} from './copy'
import {type BookingLinksModel, useBookingLinks} from './useBookingLinks'

interface BookingLinkSheetProps {
  /**
   * Drives both the sheet and the model hook, and is checked again when a dismissal has finished.
   */
  visible: boolean
  /** Called after the sheet was dismissed, by the user or by its owner. */
  onClose: () => void
}

/**
 * Defined outside the component so that the array keeps its identity between renders and doesn't
 * look like a changed prop.
 */
const SNAP_POINTS = ['92%']
/**
 * Height of the form's lower part that stays in view above the message. If the form ends at 700,
 * the sheet scrolls to 400; if it ends at 250, the result of -50 is raised to 0.
 */
const VISIBLE_FORM_HEIGHT = 300

/** Creates and lists booking links, through which guests book a time in the user's calendar. */
export function BookingLinkSheet({visible, onClose}: BookingLinkSheetProps) {
  const model = useBookingLinks(visible)
  const {bottom} = useSafeAreaInsets()
  const {errorText, noticeText} = model
  const scroll = useRef<BottomSheetScrollViewMethods>(null)
  // A ref rather than state: measuring the form needs no new render, and `showOutcome` reads the
  // latest value after its wait.
  const formEnd = useRef(0)

  /** Scrolls to the message below the form, which may be off-screen after an action. */
  async function showOutcome(work: Promise<void>) {
    // The wait has to come first, because the message to scroll to is the outcome of this work. If
    // the promise rejects, the scroll is skipped.
    await work
    // The ref is null when the scroll view isn't mounted, for example if the sheet's content went
    // away during the wait.
    scroll.current?.scrollTo({y: Math.max(0, formEnd.current - VISIBLE_FORM_HEIGHT)})
  }

  // With `keyboardShouldPersistTaps="handled"`, a button receives the first tap while the keyboard
  // is open; by default that tap would only close the keyboard. Each banner tests only its own
  // text, so an error and a notice can be shown together.
  return (
    <BottomSheet
      visible={visible}
      title={bookingCopy.title}
      snapPoints={SNAP_POINTS}
      backdropOpacity={0.2}
      onClose={onClose}
      // If the sheet was reopened during its closing animation, keep it open.
      onDismissed={() => {
        if (!visible) onClose()
      }}
    >
      <BottomSheetScrollView
        ref={scroll}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        contentContainerStyle={[styles.content, {paddingBottom: bottom + 24}]}
      >
        <SheetHeader isLoading={model.isLoading} onRefresh={() => void model.load()} />
        <View
          onLayout={({nativeEvent: {layout}}) => {
            // `layout.y` is relative to the scroll content, the wrapper's parent, so the sum is
            // the form's lower edge in scroll coordinates. It is measured again whenever the form
            // changes its height.
            formEnd.current = layout.y + layout.height
          }}
        >
          <BookingLinkForm model={model} onCreate={() => void showOutcome(model.create())} />
        </View>
        {errorText !== null && <StatusBanner tone="error" text={errorText} />}
        {noticeText !== null && <StatusBanner tone="notice" text={noticeText} />}
        <LinkList model={model} showOutcome={showOutcome} />
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

function SheetHeader({isLoading, onRefresh}: {isLoading: boolean; onRefresh: () => void}) {
  // Colours come from `themed`, while `styles` holds the rules that don't depend on the palette.
  const themed = useThemedStyles(sheetStyles)
  const {ink} = useColors()
  return (
    <View style={styles.header}>
      <View style={styles.words}>
        <Text accessibilityRole="header" style={themed.title}>
          {bookingCopy.title}
        </Text>
        <Text style={themed.subtitle}>{bookingCopy.subtitle}</Text>
      </View>
      <Pressable
        role="button"
        accessibilityLabel={bookingCopy.refresh}
        aria-busy={isLoading}
        onPress={onRefresh}
        style={({pressed}) => [themed.refresh, pressed && styles.pressed]}
      >
        {isLoading ? (
          <ActivityIndicator size="small" color={ink} />
        ) : (
          <RefreshCw size={18} color={ink} />
        )}
      </Pressable>
    </View>
  )
}

interface LinkListProps {
  model: BookingLinksModel
  /**
   * Passed down because the scroll ref and the measured position belong to the sheet, while the
   * row actions start here.
   */
  showOutcome: (work: Promise<void>) => Promise<void>
}

function LinkList({model, showOutcome}: LinkListProps) {
  const {muted} = useColors()
  // `disablingId` holds a single id, so no more than one link at a time is shown as being
  // deactivated.
  const {links, isLoading, disablingId, errorText} = model
  // An empty list has three cases: a spinner while loading, the empty text after a load without an
  // error, and no card when there is an error, as the banner already explains it. Links that are
  // already there stay visible during a refresh, because the spinner card requires an empty list.
  return (
    <>
      <CountedHeading text={bookingCopy.yourLinks} count={links.length} />
      {links.length === 0 && isLoading && (
        <EmptyCard
          picture={<ActivityIndicator size="small" color={muted} />}
          text={bookingCopy.loadingLinks}
        />
      )}
      {links.length === 0 && !isLoading && errorText === null && (
        <EmptyCard picture={<Link2 size={20} color={muted} />} text={bookingCopy.emptyLinks} />
      )}
      {links.map(link => (
        <BookingLinkRow
          key={link.id}
          link={link}
          deactivating={disablingId === link.id}
          onCopy={() => void showOutcome(model.copy(link))}
          onShare={() => void showOutcome(model.share(link))}
          onDeactivate={() => void showOutcome(model.deactivate(link))}
        />
      ))}
    </>
  )
}

/**
 * Takes the picture as a ready element, so the same card can hold a spinner or an icon.
 */
function EmptyCard({picture, text}: {picture: ReactNode; text: string}) {
  const themed = useThemedStyles(sheetStyles)
  return (
    <View style={themed.empty}>
      {picture}
      <Text style={themed.subtitle}>{text}</Text>
    </View>
  )
}

const styles = StyleSheet.create({
  content: {paddingHorizontal: 16, paddingTop: 4, gap: 14},
  header: {flexDirection: 'row', alignItems: 'center', gap: 12},
  words: {flex: 1, minWidth: 0, gap: 2},
  pressed: {opacity: 0.72},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 22, lineHeight: 28, fontWeight: '600', color: colors.ink},
    subtitle: {fontSize: 14, lineHeight: 19, color: colors.muted},
    refresh: {
      width: 44,
      height: 44,
      borderRadius: 22,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    empty: {
      paddingVertical: 24,
      paddingHorizontal: 16,
      alignItems: 'center',
      gap: 8,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderStyle: 'dashed',
      borderColor: colors.border,
    },
  })
