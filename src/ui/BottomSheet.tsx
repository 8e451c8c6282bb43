import {
  type BottomSheetBackdropProps,
  type BottomSheetBackgroundProps,
  BottomSheetModal,
  type BottomSheetModalProps,
} from '@gorhom/bottom-sheet'
import {
  type ComponentRef,
  type ReactNode,
  type Ref,
  type RefObject,
  useCallback,
  useEffect,
  useImperativeHandle,
  useLayoutEffect,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import {
  Dimensions,
  Keyboard,
  Platform,
  Pressable,
  type StyleProp,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewStyle,
} from 'react-native'
import Animated, {Easing, interpolate, useAnimatedStyle} from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {createStore} from '@/platform/createStore'
import {trapFocus, preventSheetScroll, setDialogLabel} from './trapFocus'
import {createSheetPresenter, type SheetPresenterEvents} from './sheetPresenter'
import {SHEET_MAX_WIDTH} from './sheetWidth'
import {useColors} from './theme/ThemeProvider'
import {useBackKey} from './useBackKey'
import {useKeyboardLift} from './useKeyboardLift'
import {useLatestCallback} from './useLatestCallback'

export interface BottomSheetHandle {
  /** Closes the sheet as if the user had swiped it away: `onClose` follows when it has gone. */
  close: () => void
}

interface BottomSheetProps {
  ref?: Ref<BottomSheetHandle>
  visible: boolean
  /**
   * The user has closed the sheet: by a swipe, the backdrop, the back key or `close`. Comes once for
   * each presentation, when the sheet has gone, and not when `visible` closed it.
   */
  onClose: () => void
  /** The sheet has gone, whoever closed it. */
  onDismissed?: () => void
  /** Nothing the user does closes the sheet. */
  locked?: boolean
  /**
   * Asked in place of closing, by the backdrop and the back key; the owner then closes the sheet by
   * `visible`, or not. Such a sheet can't be dragged, except by its handle while nothing would be lost.
   */
  onCloseRequest?: () => void
  /** False while there is nothing in the sheet to ask about. */
  hasWork?: boolean
  /**
   * Heights in pixels or shares such as "80%". Without them the sheet is as tall as its content,
   * which then has to be a BottomSheetView or BottomSheetScrollView.
   */
  snapPoints?: (number | string)[]
  /** Of the snap point at which it opens. */
  startIndex?: number
  /** The greatest height of a sheet without snap points. */
  maxHeight?: number
  /** The sheet's name for a screen reader. */
  title?: string
  backdropOpacity?: number
  backdropLabel?: string
  handleIndicatorStyle?: StyleProp<ViewStyle>
  /** Stands at the top in place of the bar; null for none. Keeps its identity from one redraw to the next. */
  handle?: BottomSheetModalProps['handleComponent']
  /** "interactive" lifts the sheet above the keyboard, "fillParent" gives it all the room there is. */
  keyboardBehavior?: 'interactive' | 'fillParent'
  /** Keeps its identity from one redraw to the next, or the footer is built anew each time. */
  footer?: BottomSheetModalProps['footerComponent']
  backgroundStyle?: StyleProp<ViewStyle>
  /** Begins the names of the backdrop and the handle for tests. */
  testID?: string
  children: ReactNode
}

/**
 * As on Android. The browser's own motion goes on unseen for half a second, in which the backdrop takes
 * every press.
 */
const MOTION = {duration: 250, easing: Easing.out(Easing.exp)}

/**
 * A sheet that can be dragged, over the package's modal. It is drawn by the host near the root, so its
 * content sees only the contexts from there up; text fields inside are `BottomSheetTextInput`.
 */
export function BottomSheet({
  ref,
  visible,
  onClose,
  onDismissed,
  locked = false,
  onCloseRequest,
  hasWork = true,
  snapPoints,
  startIndex,
  maxHeight,
  title,
  backdropOpacity = 0.1,
  backdropLabel,
  handleIndicatorStyle,
  handle,
  keyboardBehavior = 'interactive',
  footer,
  backgroundStyle,
  testID,
  children,
}: BottomSheetProps) {
  const {t} = useTranslation()
  const colors = useColors()
  const content = useLiveValue(children)
  const name = useLiveValue(title)
  const insets = useSafeAreaInsets()
  const window = useWindowDimensions()
  const modal = useRef<BottomSheetModal>(null)
  const [presence] = useState(createMountGate)
  const isHeld = locked || (onCloseRequest !== undefined && hasWork)
  // The package builds the whole content anew when this changes.
  const [isContentHeld] = useState(locked || onCloseRequest !== undefined)
  const presenter = usePresenter(modal, presence.setThere, {
    onClose,
    onDismissed: () => onDismissed?.(),
    isLocked: () => isHeld,
  })
  useEffect(() => {
    // The package hears of a keyboard only when it opens: its fields would stay behind one that is open.
    if (visible && Platform.OS !== 'web') Keyboard.dismiss()
    presenter.setVisible(visible)
  }, [presenter, visible])
  const keyboard = useKeyboardMode(visible)
  const margin = (window.width - SHEET_MAX_WIDTH) / 2

  const requestClose = useLatestCallback(() => {
    if (locked) return
    if (onCloseRequest) onCloseRequest()
    else presenter.closeByUser()
  })
  useBackKey(visible, requestClose)
  useImperativeHandle(ref, () => ({close: presenter.closeByUser}), [presenter])

  // The package builds each of these anew when its identity changes.
  const label = backdropLabel ?? t('common.close')
  const renderBackdrop = useCallback(
    (props: BottomSheetBackdropProps) => (
      <Backdrop
        {...props}
        opacity={backdropOpacity}
        label={label}
        disabled={locked}
        onPress={requestClose}
        testID={testID && `${testID}-backdrop`}
      />
    ),
    [backdropOpacity, label, locked, requestClose, testID],
  )
  const renderBackground = useCallback(
    (props: BottomSheetBackgroundProps) => <Background {...props} name={name} />,
    [name],
  )
  const renderHandle = useCallback(
    () => (
      <View testID={testID && `${testID}-drag-handle`} style={styles.handle}>
        <View style={[styles.bar, {backgroundColor: colors.border}, handleIndicatorStyle]} />
      </View>
    ),
    [colors.border, handleIndicatorStyle, testID],
  )

  return (
    <BottomSheetModal
      ref={modal}
      // A sheet opened from a sheet leaves the first one where it is.
      stackBehavior="push"
      index={startIndex}
      snapPoints={snapPoints}
      enableDynamicSizing={!snapPoints}
      maxDynamicContentSize={maxHeight}
      topInset={insets.top}
      animationConfigs={MOTION}
      onAnimate={presenter.handleAnimationStart}
      onChange={presenter.handleAnimationStart}
      onDismiss={() => {
        presence.setThere(false)
        presenter.dismissed()
      }}
      containerComponent={presence.Container}
      enablePanDownToClose={!isHeld}
      enableContentPanningGesture={!isContentHeld}
      enableHandlePanningGesture={!isHeld}
      keyboardBehavior={keyboardBehavior}
      keyboardBlurBehavior="restore"
      android_keyboardInputMode={keyboard.mode}
      bottomInset={keyboard.lift}
      // Else a screen reader sees the whole sheet as one control.
      accessible={false}
      accessibilityRole={null}
      accessibilityLabel={null}
      backdropComponent={renderBackdrop}
      backgroundComponent={renderBackground}
      handleComponent={handle === undefined ? renderHandle : handle}
      footerComponent={footer}
      backgroundStyle={[
        styles.background,
        {backgroundColor: colors.background, borderColor: colors.border},
        backgroundStyle,
      ]}
      style={{
        marginLeft: Math.max(insets.left, margin),
        marginRight: Math.max(insets.right, margin),
      }}
    >
      <Content shown={content} />
    </BottomSheetModal>
  )
}

/**
 * The app draws behind the system's bars, where Android no longer shrinks a window for the keyboard: the sheet
 * has to make room itself. In split screen Android keeps the window clear of it, and the package would measure
 * the keyboard from the screen's edge.
 */
function useKeyboardMode(visible: boolean) {
  const lift = useKeyboardLift()
  const {isSplit, screenHeight} = measureScreen(useWindowDimensions())
  const [knownHeight, setKnownHeight] = useState(screenHeight)
  if (!visible && knownHeight !== screenHeight) setKnownHeight(screenHeight)
  // On a phone that has been turned since, the package counts from where the screen ended before.
  const isTurned = visible && knownHeight !== screenHeight && !isSplit
  return {
    mode: isSplit || isTurned ? 'adjustResize' : 'adjustPan',
    lift: isTurned ? lift : 0,
  } as const
}

/** Split: one app above the other. A window that floats is narrower than the screen, too. */
function measureScreen({width, height}: {width: number; height: number}) {
  const screen = Dimensions.get('screen')
  return {
    isSplit: Platform.OS === 'android' && width >= screen.width && height < 0.85 * screen.height,
    screenHeight: screen.height,
  }
}

/**
 * The package draws its children only some time after their owner. A text field whose owner keeps what is
 * typed would lose letters meanwhile, so they take this way, which needs no time. So does the sheet's name: with
 * a new background the keyboard's focus would leave the field in which somebody types that name.
 */
function useLiveValue<Value>(value: Value) {
  const [shown] = useState(() => createStore(value))
  useLayoutEffect(() => shown.set(value))
  return shown
}

type LiveValue<Value> = ReturnType<typeof useLiveValue<Value>>

function Content({shown}: {shown: LiveValue<ReactNode>}) {
  return useSyncExternalStore(shown.subscribe, shown.get, shown.get)
}

/**
 * The package hands a sheet that is drawn anew in the moment in which it goes to its host once more, and then
 * forgets it there: out of sight, but it takes every press. What has gone draws nothing.
 */
function createMountGate() {
  const isThere = createStore(false)
  return {
    setThere: isThere.set,
    Container: ({children}: {children?: ReactNode}) =>
      useSyncExternalStore(isThere.subscribe, isThere.get, isThere.get) && children,
  }
}

/** One presenter for the sheet's life, which always calls the owner's latest functions. */
function usePresenter(
  modal: RefObject<BottomSheetModal | null>,
  setThere: (isThere: boolean) => void,
  owner: Pick<SheetPresenterEvents, 'onClose' | 'onDismissed' | 'isLocked'>,
) {
  const events = {
    onClose: useLatestCallback(owner.onClose),
    onDismissed: useLatestCallback(owner.onDismissed),
    isLocked: useLatestCallback(owner.isLocked),
  }
  const [presenter] = useState(() =>
    createSheetPresenter({
      ...events,
      modal: () =>
        modal.current && {
          present: () => {
            setThere(true)
            modal.current?.present()
          },
          dismiss: () => modal.current?.dismiss(),
        },
      nextFrame: callback => {
        const frame = requestAnimationFrame(callback)
        return () => cancelAnimationFrame(frame)
      },
    }),
  )
  useEffect(() => () => presenter.forget(), [presenter])
  return presenter
}

interface BackdropProps extends BottomSheetBackdropProps {
  opacity: number
  label: string
  disabled: boolean
  onPress: () => void
  testID?: string
}

function Backdrop({
  animatedIndex,
  style,
  opacity,
  label,
  disabled,
  onPress,
  testID,
}: BackdropProps) {
  const tint = useAnimatedStyle(() => ({
    opacity: interpolate(animatedIndex.get(), [-1, 0], [0, opacity], 'clamp'),
  }))
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      disabled={disabled}
      // The keyboard has Escape; a screen-wide stop in its order would only be in the way.
      tabIndex={-1}
      style={[style, styles.backdrop]}
      onPress={onPress}
      testID={testID}
    >
      <Animated.View style={[StyleSheet.absoluteFill, styles.tint, tint]} />
    </Pressable>
  )
}

function Background({
  style,
  name,
}: BottomSheetBackgroundProps & {name: LiveValue<string | undefined>}) {
  const view = useRef<ComponentRef<typeof View>>(null)
  const title = useSyncExternalStore(name.subscribe, name.get, name.get)
  useEffect(() => {
    if (!view.current) return
    preventSheetScroll(view.current)
    return trapFocus(view.current)
  }, [])
  useEffect(() => {
    if (view.current) setDialogLabel(view.current, title)
  }, [title])
  return <View ref={view} style={[style, styles.untouchable]} />
}

const styles = StyleSheet.create({
  backdrop: {cursor: 'auto'},
  tint: {backgroundColor: '#000000'},
  // On a dark screen only the edge tells the sheet from what it covers.
  background: {
    borderTopLeftRadius: 28,
    borderTopRightRadius: 28,
    borderWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: 0,
  },
  untouchable: {pointerEvents: 'none'},
  handle: {height: 24, alignItems: 'center', justifyContent: 'center'},
  bar: {width: 40, height: 4, borderRadius: 999},
})
