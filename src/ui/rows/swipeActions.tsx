import Trash2 from 'lucide-react-native/icons/trash-2'
import type {ReactNode} from 'react'
import {Platform, Pressable, type PressableProps, StyleSheet, View} from 'react-native'
import Animated, {interpolate, type SharedValue, useAnimatedStyle} from 'react-native-reanimated'
import {radii} from '../theme/palettes'
import {useColors} from '../theme/ThemeProvider'
import {useActionsTabOrder} from './useRowActions'

/** Dimensions of the round buttons that are revealed by swiping left. */

export const MOBILE_SWIPE_DELETE_BUTTON_SIZE = 42
export const MOBILE_SWIPE_ACTION_GAP = 8
/** Space between the last button and the row's edge. */
export const MOBILE_SWIPE_ACTION_TRAILING_OFFSET = 10

/**
 * Container of the buttons. They are ordered from the edge inward, so that keyboard users first reach the
 * delete button, which all rows have.
 */
export function SwipeActionsPane({width, children}: {width: number; children: ReactNode}) {
  const pane = useActionsTabOrder()
  return (
    <View ref={pane} style={[styles.pane, {width}]}>
      {children}
    </View>
  )
}

interface SwipeRevealProps {
  /** Number of buttons in the pane. */
  actionCount: number
  /** Index of the button, counted from the row toward the edge. */
  index: number
  /** 0 when the row is closed, 1 when the pane is fully revealed. */
  progress: SharedValue<number>
  /** Set in the pane that is revealed by swiping right. */
  fromLeft?: boolean
}

/** Reveals the buttons one after the other, starting at the edge. */
export function SwipeReveal({
  actionCount,
  index,
  progress,
  fromLeft = false,
  children,
}: SwipeRevealProps & {children: ReactNode}) {
  const fromEdge = actionCount - 1 - index
  const shift = (14 + 20 * fromEdge) * (fromLeft ? -1 : 1)
  const revealStyle = useAnimatedStyle(() => {
    const open = progress.get()
    const start = 0.02 + 0.2 * fromEdge
    const middle = start + 0.16
    const end = start + 0.36
    return {
      opacity: interpolate(open, [start, middle, end], [0, 0.72, 1], 'clamp'),
      transform: [
        {translateX: interpolate(open, [start, end], [shift, 0], 'clamp')},
        {scale: interpolate(open, [start, middle, end], [0.46, 0.76, 1], 'clamp')},
      ],
    }
  })
  return (
    <Animated.View style={[styles.reveal, {zIndex: actionCount - fromEdge}, revealStyle]}>
      {children}
    </Animated.View>
  )
}

interface SwipeActionButtonProps extends Pick<
  PressableProps,
  'onPress' | 'onFocus' | 'onBlur' | 'tabIndex'
> {
  accessibilityLabel: string
  fill?: string
  border?: string
  /** Color of the shadow. Default: no shadow. */
  glow?: string
  children: ReactNode
}

export const SwipeActionButton = ({
  fill,
  border,
  glow,
  children,
  ...rest
}: SwipeActionButtonProps) => (
  <Pressable
    {...rest}
    accessibilityRole="button"
    style={({pressed}) => [
      styles.button,
      {backgroundColor: fill},
      border !== undefined && {borderWidth: 0.5, borderColor: border},
      glow !== undefined && glowStyle(glow),
      pressed && styles.pressed,
    ]}
  >
    {children}
  </Pressable>
)

const glowStyle = (color: string) =>
  Platform.select({
    web: {boxShadow: `0 4px 10px ${color}17`},
    default: {
      shadowColor: color,
      shadowOffset: {width: 0, height: 4},
      shadowOpacity: 0.09,
      shadowRadius: 10,
      elevation: 1,
    },
  })

interface MobileSwipeDeleteActionProps extends SwipeRevealProps {
  accessibilityLabel: string
  onPress: () => void
  onFocus?: PressableProps['onFocus']
  onBlur?: () => void
}

export function MobileSwipeDeleteAction({
  actionCount,
  index,
  progress,
  ...button
}: MobileSwipeDeleteActionProps) {
  const {rose, roseSoft} = useColors()
  return (
    <SwipeReveal actionCount={actionCount} index={index} progress={progress}>
      <SwipeActionButton {...button} fill={roseSoft} border={roseSoft} glow={rose}>
        <Trash2 size={18} color={rose} />
      </SwipeActionButton>
    </SwipeReveal>
  )
}

const styles = StyleSheet.create({
  pane: {
    flexDirection: 'row-reverse',
    alignItems: 'center',
    gap: MOBILE_SWIPE_ACTION_GAP,
    paddingRight: MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  },
  reveal: {overflow: 'visible'},
  button: {
    width: MOBILE_SWIPE_DELETE_BUTTON_SIZE,
    height: MOBILE_SWIPE_DELETE_BUTTON_SIZE,
    borderRadius: radii.round,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: {opacity: 0.72},
})
