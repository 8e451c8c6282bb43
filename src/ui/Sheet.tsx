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
  /** Asks the owner to close; the sheet stays until `visible` is false. */
  onClose: () => void
  /** Once after each opening, when the sheet has gone. */
  onDismiss?: () => void
  /** Drawn above the panel and the backdrop, for example a picker laid over the sheet. */
  overlay?: ReactNode
  /** The owner's own head, pinned above the scrolling body. */
  header?: ReactNode
  /** Pinned below the scrolling body. */
  footer?: ReactNode
  /** The panel is as tall as it may be, whatever it holds. */
  fillSnapPoint?: boolean
  /** Only the last one counts: pixels, or a share of the window such as "72%". */
  snapPoints?: readonly (number | string)[]
  contentPaddingBottom?: 'compact' | number
  showHeader?: boolean
  showClose?: boolean
  showHandle?: boolean
  swipeToClose?: boolean
  /** Handle and title stay above the scrolling body. */
  fixedHeader?: boolean
  testID?: string
  /** Scrolls the body to what has just come. */
  scrollRef?: Ref<ComponentRef<typeof ScrollView>>
  scrollTestID?: string
  /** Off: the window fades in and out as the platform does it. */
  animatedPresentation?: boolean
  useModalPortal?: boolean
  modalZIndex?: number
}

const MIN_HEIGHT = 240

/**
 * The app's modal sheet: a panel that rises from the bottom edge in a window of its own, so it needs
 * no host and stands above everything that was open before.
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
      {/* Gestures inside a native window need a root of their own. */}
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
  // The second of two quick taps on what opened it would close it again, or press what has come up there.
  const isAnswerable = useTapsEnabledAfterChange(visible)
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

  const head = (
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
    // The keyboard's focus starts here: Tab leads to the first control, and Enter presses none yet.
    <View ref={window} tabIndex={-1} style={[styles.window, horizontalInsetPadding(insets)]}>
      <Animated.View style={[styles.tint, tintStyle]} />
      <WindowBackdrop onPress={isAnswerable ? onClose : undefined} />
      <Animated.View
        {...panelProps}
        testID={testID}
        style={[
          themed.panel,
          {maxHeight, marginBottom: lift},
          !compact && {minHeight: MIN_HEIGHT},
          fillSnapPoint && {height: maxHeight},
          !isAnswerable && styles.deaf,
          panelStyle,
        ]}
      >
        {fixedHeader && head}
        {header}
        <ScrollView
          ref={scrollRef}
          testID={scrollTestID}
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          style={[
            compact && !fixedHeader && styles.hugging,
            (fixedHeader || header != null || footer != null) && styles.filling,
          ]}
          contentContainerStyle={{
            paddingHorizontal: 16,
            paddingBottom: bodyPadding(contentPaddingBottom, insets.bottom),
          }}
        >
          {!fixedHeader && <View style={styles.headInBody}>{head}</View>}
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

function bodyPadding(wanted: SheetProps['contentPaddingBottom'], bottomInset: number) {
  if (typeof wanted === 'number') return wanted
  return wanted === 'compact' ? Math.max(bottomInset + 8, 16) : Math.max(bottomInset + 18, 28)
}

/** A screen reader closes by the handle what others swipe away. In the browser it has Escape. */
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
  deaf: {pointerEvents: 'none'},
  window: {flex: 1, justifyContent: 'flex-end', outlineStyle: 'solid', outlineWidth: 0},
  tint: {
    ...StyleSheet.absoluteFill,
    backgroundColor: 'rgba(17, 24, 39, 0.36)',
    pointerEvents: 'none',
  },
  hugging: {flexGrow: 0},
  filling: {flexGrow: 1, flexShrink: 1, minHeight: 0},
  // The body's own padding is for its content; the head brings its own.
  headInBody: {marginHorizontal: -16},
  handleArea: {minHeight: 44, paddingTop: 12, paddingBottom: 10, alignItems: 'center'},
  titleRow: {
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
    gap: 12,
    paddingHorizontal: 16,
    paddingBottom: 12,
  },
  // In a browser the page would otherwise scroll, or select the title, instead of moving the sheet.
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
