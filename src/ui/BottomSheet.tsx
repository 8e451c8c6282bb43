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
  useCallback,
  useEffect,
  useImperativeHandle,
  useRef,
  useState,
  useSyncExternalStore,
} from 'react'
import {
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
import {trapFocus, preventSheetScroll, setDialogLabel} from './trapFocus'
import {SHEET_MAX_WIDTH} from './sheetWidth'
import {useColors} from './theme/ThemeProvider'
import {useBackKey} from './useBackKey'
import {useLatestCallback} from './useLatestCallback'
import {createSheetPresence} from './createSheetPresence'
import {useRegisterOpenSheet} from './openSheets'
import {type LiveValue, useLiveValue} from './useLiveValue'
import {useSheetKeyboardMode} from './useSheetKeyboardMode'
import {useSheetPresenter} from './useSheetPresenter'

export interface BottomSheetHandle {
  /** Closes the sheet like a swipe: `onClose` is called after the animation. */
  close: () => void
}

interface BottomSheetProps {
  ref?: Ref<BottomSheetHandle>
  visible: boolean
  /**
   * Called once per presentation, after the user has closed the sheet by swipe, backdrop, back key or
   * `close`. Not called when `visible` closes it.
   */
  onClose: () => void
  /** Called after the sheet has closed, whatever closed it. */
  onDismissed?: () => void
  /** Prevents the user from closing the sheet. */
  locked?: boolean
  /**
   * Called in place of closing, by the backdrop and the back key. The parent then closes the sheet with
   * `visible`, or not. Such a sheet can be dragged only by its handle and only while `hasWork` is false.
   */
  onCloseRequest?: () => void
  /** Whether closing would lose the user's input. */
  hasWork?: boolean
  /**
   * Heights in pixels or percentages such as "80%". Without them, the sheet is as high as its content,
   * which must then be a `BottomSheetView` or `BottomSheetScrollView`.
   */
  snapPoints?: (number | string)[]
  /** Index of the snap point at which the sheet opens. */
  startIndex?: number
  /** Maximum height of a sheet without snap points. */
  maxHeight?: number
  /** Accessible name of the sheet. */
  title?: string
  backdropOpacity?: number
  backdropLabel?: string
  handleIndicatorStyle?: StyleProp<ViewStyle>
  /** Replaces the drag handle; null hides it. Must be stable across renders. */
  handle?: BottomSheetModalProps['handleComponent']
  /** "interactive" moves the sheet above the keyboard, "fillParent" expands it to the available height. */
  keyboardBehavior?: 'interactive' | 'fillParent'
  /** Must be stable across renders, otherwise the footer remounts each time. */
  footer?: BottomSheetModalProps['footerComponent']
  backgroundStyle?: StyleProp<ViewStyle>
  /** Prefix of the backdrop's and handle's test IDs. */
  testID?: string
  children: ReactNode
}

/**
 * The duration on Android. In browsers, the package's default spring continues invisibly for half a second,
 * during which the backdrop blocks all presses.
 */
const ANIMATION = {duration: 250, easing: Easing.out(Easing.exp)}

/**
 * A draggable sheet, based on `BottomSheetModal`. It is rendered in `BottomSheetHost` near the root, so its
 * content can only use contexts from above the host. Text fields inside must be `BottomSheetTextInput`.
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
  const [presence] = useState(createSheetPresence)
  const isDragDisabled = locked || (onCloseRequest !== undefined && hasWork)
  // Never changes, because the package remounts the whole content when this prop does.
  const [isContentDragDisabled] = useState(locked || onCloseRequest !== undefined)
  const presenter = useSheetPresenter(modal, presence.setPresent, {
    onClose,
    onDismissed: () => onDismissed?.(),
    isLocked: () => isDragDisabled,
  })
  useEffect(() => {
    // The package only notices a keyboard that opens while the sheet is visible. An open keyboard would
    // cover the sheet's fields.
    if (visible && Platform.OS !== 'web') Keyboard.dismiss()
    presenter.setVisible(visible)
  }, [presenter, visible])
  const keyboard = useSheetKeyboardMode(visible)
  const margin = (window.width - SHEET_MAX_WIDTH) / 2

  const requestClose = useLatestCallback(() => {
    if (locked) return
    if (onCloseRequest) onCloseRequest()
    else presenter.closeByUser()
  })
  useBackKey(visible, requestClose)
  useRegisterOpenSheet(presence, visible)
  useImperativeHandle(ref, () => ({close: presenter.closeByUser}), [presenter])

  // These are memoized, because the package remounts them when they change.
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
      // Keeps the current sheet in place when another one opens above it.
      stackBehavior="push"
      index={startIndex}
      snapPoints={snapPoints}
      enableDynamicSizing={!snapPoints}
      maxDynamicContentSize={maxHeight}
      topInset={insets.top}
      animationConfigs={ANIMATION}
      onChange={presenter.handlePositionChange}
      onDismiss={() => {
        presence.setPresent(false)
        presenter.dismissed()
      }}
      containerComponent={presence.Container}
      enablePanDownToClose={!isDragDisabled}
      enableContentPanningGesture={!isContentDragDisabled}
      enableHandlePanningGesture={!isDragDisabled}
      keyboardBehavior={keyboardBehavior}
      keyboardBlurBehavior="restore"
      android_keyboardInputMode={keyboard.mode}
      bottomInset={keyboard.lift}
      // If the sheet itself were accessible, screen readers would treat it as one control.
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
      <Content store={content} />
    </BottomSheetModal>
  )
}

function Content({store}: {store: LiveValue<ReactNode>}) {
  return useSyncExternalStore(store.subscribe, store.get, store.get)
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
      // Not focusable by keyboard, which closes the sheet with Escape.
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
  return <View ref={view} style={[style, styles.ignoresTouches]} />
}

const styles = StyleSheet.create({
  backdrop: {cursor: 'auto'},
  tint: {backgroundColor: '#000000'},
  // In dark mode, only the border separates the sheet from the screen below.
  background: {
    borderTopLeftRadius: 28,
    borderTopRightRadius: 28,
    borderWidth: StyleSheet.hairlineWidth,
    borderBottomWidth: 0,
  },
  ignoresTouches: {pointerEvents: 'none'},
  handle: {height: 24, alignItems: 'center', justifyContent: 'center'},
  bar: {width: 40, height: 4, borderRadius: 999},
})
