/*
 * Draws a pressable icon without text, square by default or round, and dims it while it is
 * pressed. CloseButton builds on it.
 */
import type {ComponentRef, Ref} from 'react'
import {
  Pressable,
  type PressableProps,
  type StyleProp,
  StyleSheet,
  type View,
  type ViewStyle,
} from 'react-native'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {ButtonIcon, type ButtonIconSource} from './ButtonIcon'
import {kitStyles} from './kitStyles'

interface IconButtonProps extends Pick<
  PressableProps,
  'accessibilityHint' | 'disabled' | 'hitSlop' | 'testID'
> {
  ref?: Ref<ComponentRef<typeof View>>
  icon: ButtonIconSource
  iconSize?: number
  onPress: () => void
  /** Required, because an icon has no text for screen readers. */
  accessibilityLabel: string
  color?: string
  /** Round, as next to a tab's title. Default: square. */
  round?: boolean
  style?: StyleProp<ViewStyle>
}

/**
 * The handler, the accessible name and the ref stay in the rest and reach the Pressable unchanged.
 * The icon takes the theme's ink color if none is given.
 */
export function IconButton({
  icon,
  iconSize = 18,
  color,
  round = false,
  style,
  ...rest
}: IconButtonProps) {
  const themed = useThemedStyles(kitStyles)
  const colors = useColors()
  return (
    <Pressable
      {...rest}
      accessibilityRole="button"
      style={({pressed}) => [
        themed.iconButton,
        round && styles.round,
        pressed && {opacity: 0.72},
        style,
      ]}
    >
      <ButtonIcon icon={icon} size={iconSize} color={color ?? colors.ink} />
    </Pressable>
  )
}

/**
 * Replaces the 38 by 38 square: a radius of 20 is half of 40, which makes a circle. CloseButton's
 * 36 by 36 stays round too, because 20 exceeds half its width.
 */
const styles = StyleSheet.create({
  round: {width: 40, height: 40, borderRadius: 20, borderWidth: 0},
})
