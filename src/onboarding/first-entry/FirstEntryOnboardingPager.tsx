/*
 * Shows the first-entry questions in a modal window, as pages side by side on a horizontal track.
 * `usePager` holds the current page and the track's position, and its `goToPage` is handed to
 * `useFirstEntryChoices` and to the pages, so that answers and buttons can move the track. While
 * the AI answer is awaited, the AI page is rendered alone, without a track to swipe. The header,
 * progress bar and sign-out button stay in place above the pages. Page numbers start at 0, so
 * labels add 1.
 */
import ChevronLeft from 'lucide-react-native/icons/chevron-left'
import {type ComponentRef, type ReactNode, useEffect, useRef} from 'react'
import {Platform, Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import Animated, {useAnimatedStyle} from 'react-native-reanimated'
import {SafeAreaView} from 'react-native-safe-area-context'
import {useAiConsent} from '@/auth/consent/context'
import {signOutCopy} from '@/auth/sign-out/copy'
import {SignOutConfirmDialog} from '@/auth/sign-out/SignOutConfirmDialog'
import {useSignOut} from '@/auth/sign-out/useSignOut'
import {useTranslation} from '@/i18n/i18n'
import {moveFocusInto} from '@/ui/trapFocus'
import {ModalWindow} from '@/ui/ModalWindow'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useTapsEnabledAfterChange} from '@/ui/useTapsEnabledAfterChange'
import {AiPage, BiometricsPage, NotificationsPage, PinPage, TrainingPage} from './choicePages'
import {firstEntryCopy} from './copy'
import {minimumPage, PAGE, PAGE_COUNT} from './pages'
import {type FirstEntryProps, useFirstEntryChoices} from './useFirstEntryChoices'
import {usePager} from './usePager'

const MAX_PAGE_WIDTH = 560
const COMPACT_WINDOW_HEIGHT = 600

/** The page components in the order of `PAGE`. */
const PAGES = [AiPage, NotificationsPage, BiometricsPage, PinPage, TrainingPage]

/** The first-entry questions, covering the whole app. They close after the last answer or a sign-out. */
export function FirstEntryOnboardingPager(props: FirstEntryProps) {
  const {flow} = props
  const styles = useThemedStyles(pagerStyles)
  const window = useWindowDimensions()
  // Pages fill narrow windows and stop growing at the maximum: a window 390 wide gives pages of
  // 390, one 1024 wide gives 560. The same width must go to `usePager`, the viewport, the track
  // and each slot, or the track would stop between two pages.
  const pageWidth = Math.min(window.width, MAX_PAGE_WIDTH)
  // The limit is included: a height of 600 is compact, 601 is not.
  const compact = window.height <= COMPACT_WINDOW_HEIGHT
  // Rerenders after a change of language.
  useTranslation()
  const {isAwaitingAiConsent} = useAiConsent()
  // `usePager` and `minimumPage` get the same facts, so swiping and the back button are based on
  // the same state.
  const facts = {flow, isAwaitingAi: isAwaitingAiConsent}
  const {page, goToPage, translation, panHandlers} = usePager(facts, pageWidth)
  const choices = useFirstEntryChoices(props, goToPage)
  const pages = useRef<ComponentRef<typeof View>>(null)
  // Starts with the current page, so the first run of the effect moves no focus and the window's
  // group keeps the initial one.
  const focusedPage = useRef(page)
  useEffect(() => {
    // The focused button was on the previous page, so move the focus to the new page.
    if (focusedPage.current !== page && pages.current) moveFocusInto(pages.current)
    // Updated after the comparison, so that the next change is compared with the page shown now.
    focusedPage.current = page
  }, [page])
  // While this is false, even the current page ignores touches, so a second tap meant for the
  // previous page doesn't answer the new one.
  const areTapsEnabled = useTapsEnabledAfterChange(page)
  // If the minimum is 1, page 1 has no back button, and page 2 leads back to page 1.
  const canGoBack = page > minimumPage(facts)
  const goBack = () => goToPage(page - 1)
  // The position is read inside the animated style, so the track can move without rendering the
  // pages again.
  const track = useAnimatedStyle(() => ({transform: [{translateX: translation.get()}]}))

  // Goes to the lone AI page as well as to the pages on the track. `isCurrent` is added only on
  // the track, because it differs for each page.
  const shared = {compact, choices, flow, goToPage}
  return (
    <ModalWindow
      aria-label={firstEntryCopy.progress(page + 1, PAGE_COUNT)}
      visible
      animationType="none"
      statusBarTranslucent
      navigationBarTranslucent
      onRequestClose={() => {
        // A close request goes back one page. On the lowest allowed page it does nothing, so the
        // questions can't be dismissed without an answer or a sign-out.
        if (canGoBack) goBack()
      }}
    >
      {/* Gets the initial keyboard focus, which would otherwise be on the back or sign-out button. */}
      <View role="group" tabIndex={-1} style={styles.window}>
        <SafeAreaView edges={['top', 'bottom']} style={styles.content}>
          <View style={styles.column}>
            <Header page={page} onBack={canGoBack ? goBack : undefined} />
            <Progress page={page} />
            <SignOut />
          </View>
          <View
            ref={pages}
            tabIndex={-1}
            testID="first-entry-pages"
            style={[styles.viewport, {width: pageWidth}]}
            {...panHandlers}
          >
            {isAwaitingAiConsent && page === PAGE.ai ? (
              <AiPage {...shared} />
            ) : (
              <Animated.View style={[styles.track, {width: pageWidth * PAGE_COUNT}, track]}>
                {PAGES.map((Page, index) => (
                  <PageSlot
                    key={index}
                    width={pageWidth}
                    isCurrent={index === page}
                    areTapsEnabled={areTapsEnabled}
                  >
                    <Page {...shared} isCurrent={index === page} />
                  </PageSlot>
                ))}
              </Animated.View>
            )}
          </View>
        </SafeAreaView>
      </View>
    </ModalWindow>
  )
}

/** Hides all pages but the current one from touch, screen readers and the keyboard. */
const PageSlot = ({
  width,
  isCurrent,
  areTapsEnabled,
  children,
}: {
  width: number
  /**
   * All pages stay mounted on the track, so those outside the viewport must be hidden explicitly.
   * `inert` works on the web and is cast because the types of `View` don't list it;
   * `importantForAccessibility` is for Android.
   */
  isCurrent: boolean
  /**
   * Affects only touches. The current page stays available to screen readers and the keyboard
   * while this is false.
   */
  areTapsEnabled: boolean
  children: ReactNode
}) => (
  <View
    {...({inert: !isCurrent} as object)}
    aria-hidden={!isCurrent}
    importantForAccessibility={isCurrent ? 'auto' : 'no-hide-descendants'}
    style={{width, pointerEvents: isCurrent && areTapsEnabled ? 'auto' : 'none'}}
  >
    {children}
  </View>
)

/**
 * Without `onBack`, an empty box takes the button's place. Together with the box on the right,
 * which has the same width, it keeps the step text centred on all pages.
 */
function Header({page, onBack}: {page: number; onBack: (() => void) | undefined}) {
  const styles = useThemedStyles(pagerStyles)
  const {ink} = useColors()
  return (
    <View style={styles.header}>
      {onBack ? (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={firstEntryCopy.back}
          onPress={onBack}
          style={({pressed}) => [styles.back, pressed && styles.pressed]}
        >
          <ChevronLeft size={24} color={ink} />
        </Pressable>
      ) : (
        <View style={styles.back} />
      )}
      <Text accessibilityLiveRegion="polite" style={styles.step}>
        {firstEntryCopy.step(page + 1, PAGE_COUNT)}
      </Text>
      <View style={styles.back} />
    </View>
  )
}

/**
 * The current page counts as reached: page 0 fills one segment, page 2 fills three and reports the
 * value 3.
 */
function Progress({page}: {page: number}) {
  const styles = useThemedStyles(pagerStyles)
  return (
    <View
      accessibilityRole="progressbar"
      accessibilityLabel={firstEntryCopy.progress(page + 1, PAGE_COUNT)}
      aria-valuemin={0}
      aria-valuemax={PAGE_COUNT}
      aria-valuenow={page + 1}
      style={styles.progress}
    >
      {Array.from({length: PAGE_COUNT}, (_, index) => (
        <View key={index} style={[styles.segment, index <= page && styles.reached]} />
      ))}
    </View>
  )
}

function SignOut() {
  const styles = useThemedStyles(pagerStyles)
  const {isAiConsentSaving} = useAiConsent()
  /** Signing out unmounts the pager with this dialog. */
  const {ask, dialog} = useSignOut()
  // Blocks the button while the AI answer is being saved, so that a sign-out can't be started in
  // the middle of it, and while the dialog is loading.
  const isDisabled = isAiConsentSaving || dialog.isLoading
  return (
    <>
      <Pressable
        accessibilityRole="button"
        accessibilityLabel={signOutCopy.leaveAccount}
        disabled={isDisabled}
        hitSlop={8}
        onPress={ask}
        style={[styles.signOut, isDisabled && styles.disabled]}
      >
        <Text style={styles.signOutLabel}>{signOutCopy.confirm}</Text>
      </Pressable>
      <SignOutConfirmDialog {...dialog} />
    </>
  )
}

/**
 * Depends on the palette, so the components get their styles through `useThemedStyles`. The
 * outline width of 0 on `window` and `viewport` hides the focus ring of these containers, which
 * can get the focus from code. `minHeight: 0` lets the viewport shrink below its content's height
 * on the web, so that tall pages scroll inside it.
 */
const pagerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    window: {
      flex: 1,
      backgroundColor: colors.background,
      outlineStyle: 'solid',
      outlineWidth: 0,
    },
    content: {flex: 1, alignItems: 'center'},
    column: {width: '100%', maxWidth: MAX_PAGE_WIDTH, paddingHorizontal: 16},
    header: {minHeight: 52, flexDirection: 'row', alignItems: 'center'},
    back: {width: 44, height: 44, alignItems: 'center', justifyContent: 'center'},
    pressed: {opacity: 0.6},
    step: {flex: 1, fontSize: 14, fontWeight: '600', textAlign: 'center', color: colors.muted},
    progress: {flexDirection: 'row', gap: 6},
    segment: {flex: 1, height: 4, borderRadius: 2, backgroundColor: colors.creamStrong},
    reached: {backgroundColor: colors.amber},
    signOut: {alignSelf: 'flex-end', paddingVertical: 8, paddingHorizontal: 4},
    disabled: {opacity: 0.5},
    signOutLabel: {fontSize: 13, fontWeight: '500', color: colors.muted},
    viewport: {
      flex: 1,
      minHeight: 0,
      overflow: 'hidden',
      outlineStyle: 'solid',
      outlineWidth: 0,
      // With `pan-y` the browser leaves horizontal swipes to us. With `hidden` instead of `clip`, it would
      // scroll sideways when a field on another page gets the focus.
      ...(Platform.OS === 'web' && ({touchAction: 'pan-y', overflow: 'clip'} as object)),
    },
    track: {flex: 1, flexDirection: 'row'},
  })
