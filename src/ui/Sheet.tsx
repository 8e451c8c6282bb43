import type {ComponentRef, ReactNode, Ref} from 'react'
import {
  type DimensionValue,
  Platform,
  ScrollView,
  StyleSheet,
  useWindowDimensions,
  View,
  type ViewProps,
} from 'react-native'
import {GestureHandlerRootView} from 'react-native-gesture-handler'
import Animated, {interpolate, type SharedValue, useAnimatedStyle} from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {IconButton} from './kit/IconButton'
import {ModalWindow} from './ModalWindow'
import {PanelOverlay, usePanelOverlay} from './PanelOverlay'
import {usePresentation, useSwipeToClose} from './sheetMotion'
import {horizontalInsetPadding, SHEET_MAX_WIDTH} from './sheetWidth'
import {Text} from './Text'
import type {ThemePalette} from './theme/palettes'
import {useThemedStyles} from './theme/ThemeProvider'
import {useTapsEnabledAfterChange} from './useTapsEnabledAfterChange'
import {useModalFocus} from './useModalFocus'
import {useKeyboardLift} from './useKeyboardLift'
import {WindowBackdrop} from './WindowBackdrop'

export interface SheetProps {
  visible: boolean
  title?: string
  children?: ReactNode
  /** Called when the user wants to close the sheet. It stays open until `visible` is false. */
  onClose: () => void
  /** Called once per opening, after the sheet has closed. */
  onDismiss?: () => void
  /** Rendered above the panel and the backdrop, for example a picker. */
  overlay?: ReactNode
  /** Custom header, pinned above the scrolling body. */
  header?: ReactNode
  /** Pinned below the scrolling body. */
  footer?: ReactNode
  /** The panel always has its maximum height. */
  fillSnapPoint?: boolean
  /**
   * Maximum height in pixels or as a percentage of the window, such as "72%". Only the last value is used.
   */
  snapPoints?: readonly (number | string)[]
  contentPaddingBottom?: 'compact' | number
  showHeader?: boolean
  showClose?: boolean
  showHandle?: boolean
  swipeToClose?: boolean
  /** Pins the handle and title above the scrolling body. */
  fixedHeader?: boolean
  testID?: string
  /** The scroll view, for scrolling to new content. */
  scrollRef?: Ref<ComponentRef<typeof ScrollView>>
  scrollTestID?: string
  /** If false, the window uses the platform's fade animation. */
  animatedPresentation?: boolean
  useModalPortal?: boolean
  modalZIndex?: number
}

const MIN_HEIGHT = 240

/**
 * The app's modal sheet: a panel that slides up from the bottom. It has its own window, so it needs no host
 * and is above everything opened earlier.
 */
export function Sheet(props: SheetProps) {
  const {visible, animatedPresentation = true, onClose, onDismiss, title} = props
  const {windowKey, presented, progress} = usePresentation(visible, animatedPresentation, onDismiss)
  if (!presented && animatedPresentation) return null
  return (
    <ModalWindow
      key={windowKey}
      aria-label={title}
      visible={presented}
      transparent
      statusBarTranslucent
      navigationBarTranslucent
      presentationStyle="overFullScreen"
      animationType={animatedPresentation ? 'none' : 'fade'}
      onRequestClose={onClose}
    >
      {/* Inside a native modal, gestures need their own root view. */}
      <GestureHandlerRootView style={styles.fill}>
        <SheetWindow {...props} progress={animatedPresentation ? progress : undefined} />
      </GestureHandlerRootView>
    </ModalWindow>
  )
}

function SheetWindow({
  visible,
  title,
  children,
  onClose,
  overlay,
  header,
  footer,
  fillSnapPoint = false,
  snapPoints,
  contentPaddingBottom,
  showHeader = true,
  showClose = true,
  showHandle = true,
  swipeToClose = false,
  fixedHeader = false,
  testID,
  scrollRef,
  scrollTestID,
  progress,
}: SheetProps & {progress?: SharedValue<number>}) {
  const themed = useThemedStyles(sheetStyles)
  const {t} = useTranslation()
  const insets = useSafeAreaInsets()
  const {height: windowHeight} = useWindowDimensions()
  const lift = useKeyboardLift()
  const {drag, panHandlers} = useSwipeToClose(visible, windowHeight, onClose)
  const window = useModalFocus()
  // Ignores the second tap of a double tap on the opening button. It would close the sheet or press a
  // button in it.
  const areTapsEnabled = useTapsEnabledAfterChange(visible)
  const {cover, panelProps} = usePanelOverlay()

  const compact =
    contentPaddingBottom === 'compact' ||
    (typeof contentPaddingBottom === 'number' && contentPaddingBottom <= 8)
  const maxHeight =
    lift > 0
      ? Math.max(MIN_HEIGHT, windowHeight - lift - Math.max(insets.top, 12))
      : snapHeight(snapPoints?.at(-1) ?? '92%', windowHeight)

  const tintStyle = useAnimatedStyle(() => ({opacity: progress ? progress.get() : 1}))
  const panelStyle = useAnimatedStyle(() => {
    if (!progress) return {transform: [{translateY: drag.get()}]}
    const shown = progress.get()
    return {
      opacity: interpolate(shown, [0, 0.45, 1], [0, 0.96, 1]),
      transform: [{translateY: 34 * (1 - shown) + drag.get()}, {scale: 0.985 + 0.015 * shown}],
    }
  })

  const defaultHeader = (
    <View {...(swipeToClose && panHandlers)} style={swipeToClose && styles.draggable}>
      {showHandle && (
        <View
          style={styles.handleArea}
          testID={testID && `${testID}-drag-handle`}
          {...(swipeToClose && screenReaderHandle(t('common.close'), onClose))}
        >
          <View style={themed.handle} />
        </View>
      )}
      {showHeader && (
        <View style={styles.titleRow}>
          <Text accessibilityRole="header" style={themed.title}>
            {title}
          </Text>
          {showClose && (
            <IconButton icon="close" accessibilityLabel={t('common.close')} onPress={onClose} />
          )}
        </View>
      )}
    </View>
  )

  return (
    // Takes the initial keyboard focus, so Tab moves to the first control and Enter presses nothing.
    <View ref={window} tabIndex={-1} style={[styles.window, horizontalInsetPadding(insets)]}>
      <Animated.View style={[styles.tint, tintStyle]} />
      <WindowBackdrop onPress={areTapsEnabled ? onClose : undefined} />
      <Animated.View
        {...panelProps}
        testID={testID}
        style={[
          themed.panel,
          {maxHeight, marginBottom: lift},
          !compact && {minHeight: MIN_HEIGHT},
          fillSnapPoint && {height: maxHeight},
          !areTapsEnabled && styles.ignoresTouches,
          panelStyle,
        ]}
      >
        {fixedHeader && defaultHeader}
        {header}
        <ScrollView
          ref={scrollRef}
          testID={scrollTestID}
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          style={[
            compact && !fixedHeader && styles.fitContent,
            (fixedHeader || header != null || footer != null) && styles.fillPanel,
          ]}
          contentContainerStyle={{
            paddingHorizontal: 16,
            paddingBottom: bodyPadding(contentPaddingBottom, insets.bottom),
          }}
        >
          {!fixedHeader && <View style={styles.headerInBody}>{defaultHeader}</View>}
          {children}
        </ScrollView>
        {footer != null && (
          <View style={[themed.footer, {paddingBottom: Math.max(insets.bottom + 8, 16)}]}>
            {footer}
          </View>
        )}
      </Animated.View>
      {overlay != null && <PanelOverlay cover={cover}>{overlay}</PanelOverlay>}
    </View>
  )
}

function snapHeight(point: number | string, windowHeight: number): DimensionValue {
  if (typeof point === 'string' && point.endsWith('%')) {
    return Math.round((windowHeight * Number.parseFloat(point)) / 100)
  }
  return point as DimensionValue
}

function bodyPadding(value: SheetProps['contentPaddingBottom'], bottomInset: number) {
  if (typeof value === 'number') return value
  return value === 'compact' ? Math.max(bottomInset + 8, 16) : Math.max(bottomInset + 18, 28)
}

/** Lets screen readers close the sheet with the drag handle. In browsers they use Escape. */
function screenReaderHandle(label: string, onClose: () => void): ViewProps {
  if (Platform.OS === 'web') return {}
  return {
    accessible: true,
    accessibilityRole: 'button',
    accessibilityLabel: label,
    accessibilityActions: [{name: 'dismiss', label}],
    onAccessibilityAction: event => {
      if (event.nativeEvent.actionName === 'dismiss') onClose()
    },
    onAccessibilityTap: onClose,
  }
}

const styles = StyleSheet.create({
  fill: {flex: 1},
  ignoresTouches: {pointerEvents: 'none'},
  window: {flex: 1, justifyContent: 'flex-end', outlineStyle: 'solid', outlineWidth: 0},
  tint: {
    ...StyleSheet.absoluteFill,
    backgroundColor: 'rgba(17, 24, 39, 0.36)',
    pointerEvents: 'none',
  },
  fitContent: {flexGrow: 0},
  fillPanel: {flexGrow: 1, flexShrink: 1, minHeight: 0},
  // Cancels the body's padding, since the header has its own.
  headerInBody: {marginHorizontal: -16},
  handleArea: {minHeight: 44, paddingTop: 12, paddingBottom: 10, alignItems: 'center'},
  titleRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingHorizontal: 16,
    paddingBottom: 12,
  },
  // Otherwise browsers would scroll the page or select the title during a drag.
  draggable: Platform.select({
    web: {touchAction: 'none', userSelect: 'none'},
    default: {},
  }) as object,
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      width: '100%',
      maxWidth: SHEET_MAX_WIDTH,
      alignSelf: 'center',
      borderTopLeftRadius: 24,
      borderTopRightRadius: 24,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.background,
      overflow: 'hidden',
      ...Platform.select({
        web: {boxShadow: '0 -12px 34px rgba(17, 24, 39, 0.16)'},
        default: {elevation: 30, shadowColor: '#111827'},
      }),
    },
    handle: {width: 44, height: 5, borderRadius: 999, backgroundColor: colors.creamStrong},
    title: {flexShrink: 1, fontSize: 22, fontWeight: '600', color: colors.ink},
    footer: {
      flexShrink: 0,
      paddingHorizontal: 16,
      paddingTop: 12,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
      backgroundColor: colors.background,
    },
  })
