/*
 * Renders a round icon button that scales while pressed and can carry a small dot. The scale sits
 * on an outer animated view, so the background, icon and dot change size together.
 */
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import Animated from 'react-native-reanimated'
import {Ionicon, type IoniconName} from '@/ui/kit/Ionicon'
import {useColors} from '@/ui/theme/ThemeProvider'
import {usePressScale} from '@/ui/usePressScale'

interface TopActionButtonProps {
  /**
   * Required, because the button may show nothing but an icon.
   */
  accessibilityLabel: string
  /** Replaces the icon. */
  children?: ReactNode
  /**
   * Used only if `children` is null or undefined. With neither, the circle is empty.
   */
  icon?: IoniconName
  onPress: () => void
  /** Shows a dot, for example when a filter is active. */
  showDot?: boolean
}

export function TopActionButton({
  accessibilityLabel,
  children,
  icon,
  onPress,
  showDot = false,
}: TopActionButtonProps) {
  const colors = useColors()
  // The handlers go on the Pressable and the style on its wrapper. Both must come from the same
  // call to stay linked.
  const {pressHandlers, pressedStyle} = usePressScale(60, 110)
  return (
    <Animated.View style={pressedStyle}>
      <Pressable
        {...pressHandlers}
        accessibilityRole="button"
        accessibilityLabel={accessibilityLabel}
        hitSlop={2}
        onPress={onPress}
        style={[styles.button, {backgroundColor: colors.cream}]}
      >
        {children ?? (icon && <Ionicon name={icon} size={20} color={colors.text} />)}
        {showDot && <View style={[styles.dot, {backgroundColor: colors.amber}]} />}
      </Pressable>
    </Animated.View>
  )
}

/**
 * With the `hitSlop` of 2 on each side, the 40-point circle responds to touches over 44 points.
 */
const styles = StyleSheet.create({
  button: {
    width: 40,
    height: 40,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
  },
  dot: {
    position: 'absolute',
    top: 8,
    right: 8,
    width: 6,
    height: 6,
    borderRadius: 3,
    pointerEvents: 'none',
  },
})
