import {type ComponentRef, type ReactNode, useEffect, useRef} from 'react'
import {ScrollView, StyleSheet, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {trapFocus} from '@/ui/trapFocus'
import {PanelOverlay, useHidePanelFromScreenReader, usePanelOverlay} from '@/ui/PanelOverlay'
import {horizontalInsetPadding, SHEET_MAX_WIDTH} from '@/ui/sheetWidth'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useKeyboardLift} from '@/ui/useKeyboardLift'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {useModalPresentation} from './useModalPresentation'

interface InlinePanelProps {
  visible: boolean
  title: string
  children: ReactNode
  onClose: () => void
  /** Rendered above the panel and its backdrop. */
  overlay?: ReactNode
}

/**
 * A panel that looks like a sheet but renders inside its parent's view. Used in parents that are modal windows
 * themselves.
 */
export function InlinePanel({visible, title, children, onClose, overlay}: InlinePanelProps) {
  const themed = useThemedStyles(panelStyles)
  const keyboardLift = useKeyboardLift()
  const insets = useSafeAreaInsets()
  const {shouldRender, backdropStyle, panelStyle} = useModalPresentation(visible)
  // Without this, the back key would close the parent and discard the input in the panel.
  useBackKey(visible, onClose)
  useHidePanelFromScreenReader(visible)
  const {cover, panelProps} = usePanelOverlay()
  const backdrop = useRef<ComponentRef<typeof View>>(null)
  useEffect(() => {
    if (visible && backdrop.current) return trapFocus(backdrop.current)
  }, [visible, shouldRender])
  if (!shouldRender) return null
  return (
    <View aria-label={title} style={[styles.layer, horizontalInsetPadding(insets)]}>
      <Animated.View style={[styles.tint, backdropStyle]} />
      <WindowBackdrop ref={backdrop} onPress={onClose} />
      <Animated.View
        {...panelProps}
        accessibilityViewIsModal
        style={[
          themed.panel,
          {marginBottom: keyboardLift, maxHeight: keyboardLift > 0 ? '72%' : '78%'},
          panelStyle,
        ]}
      >
        <ScrollView
          bounces={false}
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          style={styles.body}
          contentContainerStyle={styles.content}
        >
          {children}
        </ScrollView>
      </Animated.View>
      {overlay != null && <PanelOverlay cover={cover}>{overlay}</PanelOverlay>}
    </View>
  )
}

const styles = StyleSheet.create({
  layer: {...StyleSheet.absoluteFill, zIndex: 50, justifyContent: 'flex-end'},
  tint: {
    ...StyleSheet.absoluteFill,
    backgroundColor: 'rgba(0, 0, 0, 0.4)',
    pointerEvents: 'none',
  },
  body: {flexGrow: 0},
  content: {paddingHorizontal: 16},
})

const panelStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    panel: {
      width: '100%',
      maxWidth: SHEET_MAX_WIDTH,
      alignSelf: 'center',
      borderTopLeftRadius: 22,
      borderTopRightRadius: 22,
      overflow: 'hidden',
      backgroundColor: colors.background,
    },
  })
