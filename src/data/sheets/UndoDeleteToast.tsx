import {useEffect, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  cancelAnimation,
  Easing,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useTranslation} from '@/i18n/i18n'
import {announce} from '@/platform/announce'
import {systemClock} from '@/platform/clock'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {type CardShadow, radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useToastEnterStyle} from '@/ui/useToastEnterStyle'
import {UNDO_DELETE_TIMEOUT_MS} from '../ops/undo'

const TICK_MS = 200
const SECONDS = UNDO_DELETE_TIMEOUT_MS / 1000

interface UndoDeleteToastProps {
  /** A new ID restarts the toast and its countdown. */
  id: string
  message: string
  onUndo: () => void
}

/** Visible while rendered: the parent removes it. */
export const UndoDeleteToast = (props: UndoDeleteToastProps) => <Toast key={props.id} {...props} />

function useSecondsLeft() {
  const [secondsLeft, setSecondsLeft] = useState(SECONDS)
  useEffect(() => {
    const end = systemClock.now() + UNDO_DELETE_TIMEOUT_MS
    let timer: unknown
    const tick = () => {
      timer = systemClock.setTimeout(() => {
        setSecondsLeft(Math.max(1, Math.ceil((end - systemClock.now()) / 1000)))
        tick()
      }, TICK_MS)
    }
    tick()
    return () => systemClock.clearTimeout(timer)
  }, [])
  return secondsLeft
}

function Toast({message, onUndo}: UndoDeleteToastProps) {
  const {t} = useTranslation()
  const styles = useThemedStyles(createStyles)
  const insets = useSafeAreaInsets()
  const secondsLeft = useSecondsLeft()
  const rising = useToastEnterStyle()
  const timeLeft = useSharedValue(1)

  useEffect(() => {
    timeLeft.set(withTiming(0, {duration: UNDO_DELETE_TIMEOUT_MS, easing: Easing.linear}))
    return () => cancelAnimation(timeLeft)
  }, [timeLeft])

  // Not a live region, because screen readers would read it again every second.
  useEffect(() => announce(message), [message])

  const shrinking = useAnimatedStyle(() => ({transform: [{scaleX: timeLeft.get()}]}))

  return (
    <View style={[styles.overlay, {paddingBottom: insets.bottom + TAB_BAR_HEIGHT}]}>
      <Animated.View style={[styles.card, rising]}>
        <View style={styles.row}>
          <TruncatedText style={styles.message} numberOfLines={2}>
            {message}
          </TruncatedText>
          <Text
            style={styles.countdown}
            accessibilityLabel={t('undoToast.secondsLeft', {count: secondsLeft})}
          >
            {secondsLeft}
          </Text>
          <Pressable
            accessibilityRole="button"
            hitSlop={8}
            onPress={onUndo}
            style={({pressed}) => [styles.undo, pressed && styles.undoPressed]}
          >
            <Text style={styles.undoLabel}>{t('common.undo')}</Text>
          </Pressable>
        </View>
        <Animated.View style={[styles.progress, shrinking]} />
      </Animated.View>
    </View>
  )
}

/** Height of the tab bar, including the round button above it and some margin. */
const TAB_BAR_HEIGHT = 108

const createStyles = (colors: ThemePalette, shadow: CardShadow) =>
  StyleSheet.create({
    overlay: {
      ...StyleSheet.absoluteFill,
      pointerEvents: 'box-none',
      zIndex: 1000,
      elevation: 1000,
      alignItems: 'center',
      justifyContent: 'flex-end',
      paddingHorizontal: 16,
    },
    card: {
      width: '100%',
      maxWidth: 560,
      overflow: 'hidden',
      borderRadius: radii.lg,
      backgroundColor: colors.selectedFill,
      ...shadow,
    },
    row: {
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
      paddingLeft: 16,
      paddingRight: 8,
      paddingVertical: 8,
    },
    message: {flex: 1, fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.selectedInk},
    countdown: {
      minWidth: 14,
      textAlign: 'center',
      fontSize: 14,
      fontVariant: ['tabular-nums'],
      color: colors.selectedInk,
      opacity: 0.7,
    },
    undo: {
      minHeight: 40,
      justifyContent: 'center',
      paddingHorizontal: 14,
      borderRadius: radii.md,
    },
    undoPressed: {opacity: 0.7},
    undoLabel: {fontSize: 15, fontWeight: '700', color: colors.selectedInk},
    progress: {
      height: 3,
      width: '100%',
      transformOrigin: 'left',
      backgroundColor: colors.blue,
    },
  })
