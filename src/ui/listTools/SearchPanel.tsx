import {useIsFocused} from 'expo-router'
import Search from 'lucide-react-native/icons/search'
import X from 'lucide-react-native/icons/x'
import {type ComponentRef, useEffect, useRef, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import {moveFocusInto} from '@/ui/trapFocus'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TextInput} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {usePressScale} from '@/ui/usePressScale'

export interface SearchPanelProps {
  copy: {
    searchPlaceholder: string
    /** Accessible name of the field. Default: the placeholder. */
    searchField?: string
    openAiSearch: string
    clearSearch: string
  }
  /** Prefix of the test IDs: "tasks" gives "tasks-search-input". */
  testID: string
  isOpen: boolean
  text: string
  onChangeText: (text: string) => void
  /** Closes the panel and keeps the text. */
  onClose: () => void
  /** Clears the text and closes the panel. */
  onClear: () => void
  onOpenAiSearch: () => void
}

/** When the panel unmounts: just after its closing animation. */
const UNMOUNT_DELAY_MS = 210
const FOCUS_DELAY_MS = 80
/** Delay before an empty panel closes on blur, so that the user can tap its field or a button in it. */
const BLUR_DELAY_MS = 180
const CLOSED_SCALE = 0.14
const motion = {duration: 200, easing: Easing.bezier(0.22, 1, 0.36, 1)}

/** The search field, which expands from the search button over the header. */
export function SearchPanel(props: SearchPanelProps) {
  const {isOpen} = props
  const [isPresent, setIsPresent] = useState(isOpen)
  if (isOpen && !isPresent) setIsPresent(true)
  useEffect(() => {
    if (isOpen) return
    const removal = setTimeout(() => setIsPresent(false), UNMOUNT_DELAY_MS)
    return () => clearTimeout(removal)
  }, [isOpen])
  return isPresent ? <MountedSearchPanel {...props} /> : null
}

function MountedSearchPanel({
  copy,
  testID,
  isOpen,
  text,
  onChangeText,
  onClose,
  onClear,
  onOpenAiSearch,
}: SearchPanelProps) {
  const colors = useColors()
  const panel = useRef<ComponentRef<typeof View>>(null)
  const field = useRef<ComponentRef<typeof TextInput>>(null)
  const returnFocus = useRef(() => {})
  const {style, measure} = useExpandAnimation(isOpen)
  const isEmpty = text.trim() === ''
  const blurTimer = useCloseOnBlur(isOpen, onClose)

  useEffect(() => {
    if (!isOpen) {
      field.current?.blur()
      return
    }
    if (panel.current) returnFocus.current = moveFocusInto(panel.current)
    const focusing = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    return () => clearTimeout(focusing)
  }, [isOpen])

  /** Closes the panel and returns keyboard focus to the button that opened it. */
  const closeAndReturnFocus = (close: () => void) => () => {
    close()
    returnFocus.current()
  }
  useBackKey(useIsFocused() && isOpen, closeAndReturnFocus(onClose))
  return (
    <Animated.View
      ref={panel}
      tabIndex={-1}
      onLayout={event => measure(event.nativeEvent.layout.width)}
      style={[styles.panel, {backgroundColor: colors.background}, style]}
    >
      <View
        style={[
          styles.field,
          {
            backgroundColor: colors.cream,
            borderColor: colors.border,
            pointerEvents: isOpen ? 'auto' : 'none',
          },
        ]}
      >
        <Search size={18} color={colors.muted} />
        <TextInput
          ref={field}
          testID={`${testID}-search-input`}
          accessibilityLabel={copy.searchField ?? copy.searchPlaceholder}
          value={text}
          onChangeText={onChangeText}
          placeholder={copy.searchPlaceholder}
          placeholderTextColor={colors.faint}
          autoCapitalize="none"
          returnKeyType="search"
          enterKeyHint="search"
          // Enter closes the panel. The list stays filtered, and its filter and sort buttons are visible
          // again.
          onSubmitEditing={closeAndReturnFocus(onClose)}
          onFocus={blurTimer.cancel}
          onBlur={() => {
            if (isEmpty) blurTimer.start()
          }}
          onKeyPress={({nativeEvent}) => {
            if (nativeEvent.key === 'Escape' && isEmpty) closeAndReturnFocus(onClose)()
          }}
          style={[styles.input, {color: colors.ink}]}
        />
        <Pressable
          accessibilityRole="button"
          testID={`${testID}-smart-search-trigger`}
          accessibilityLabel={copy.openAiSearch}
          hitSlop={4}
          onPress={() => onOpenAiSearch()}
          style={({pressed}) => [styles.aiButton, pressed && styles.pressed]}
        >
          <AIIcon size={32} />
        </Pressable>
        <SearchCloseButton label={copy.clearSearch} onPress={closeAndReturnFocus(onClear)} />
      </View>
    </Animated.View>
  )
}

function SearchCloseButton({label, onPress}: {label: string; onPress: () => void}) {
  const colors = useColors()
  const {pressHandlers, pressedStyle} = usePressScale(60, 110, 0.95)
  return (
    <Animated.View style={pressedStyle}>
      <Pressable
        {...pressHandlers}
        accessibilityRole="button"
        accessibilityLabel={label}
        hitSlop={{top: 6, bottom: 6, right: 6}}
        onPress={onPress}
        style={styles.closeButton}
      >
        <X size={16} color={colors.muted} />
      </Pressable>
    </Animated.View>
  )
}

/** Animates the panel between the search button and its full width. */
function useExpandAnimation(isOpen: boolean) {
  const searchProgress = useSharedValue(0)
  const [width, setWidth] = useState(0)
  useEffect(() => {
    searchProgress.set(withTiming(isOpen ? 1 : 0, motion))
  }, [isOpen, searchProgress])
  const style = useAnimatedStyle(() => {
    const progress = searchProgress.get()
    const scale = CLOSED_SCALE + (1 - CLOSED_SCALE) * progress
    return {
      opacity: progress,
      transform: [{translateX: (1 - scale) * width * 0.5}, {scaleX: scale}],
    }
  })
  const measure = (next: number) => {
    if (Math.abs(next - width) >= 0.5) setWidth(next)
  }
  return {style, measure}
}

/** Closes the panel if the field loses focus while it is empty. */
function useCloseOnBlur(isOpen: boolean, onClose: () => void) {
  const close = useLatestCallback(onClose)
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [isOpen])
  const cancel = () => clearTimeout(timer.current)
  const start = () => {
    cancel()
    timer.current = setTimeout(close, BLUR_DELAY_MS)
  }
  return {start, cancel}
}

const styles = StyleSheet.create({
  panel: {
    position: 'absolute',
    inset: 0,
    paddingTop: 4,
    zIndex: 2,
    pointerEvents: 'box-none',
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  field: {
    height: 44,
    paddingLeft: 14,
    paddingRight: 7,
    borderRadius: 22,
    borderWidth: 1,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
  },
  input: {
    flex: 1,
    minWidth: 0,
    height: 42,
    paddingHorizontal: 8,
    fontSize: 15,
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
  aiButton: {width: 32, height: 32, alignItems: 'center', justifyContent: 'center'},
  closeButton: {
    width: 32,
    height: 32,
    borderRadius: 16,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: {opacity: 0.7},
})
