/*
 * Draws its children in a themed box; the caller's style comes last in the array, so it overrides
 * the shared card style.
 */
import type {ReactNode} from 'react'
import {type StyleProp, View, type ViewStyle} from 'react-native'
import {useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'

interface CardProps {
  children?: ReactNode
  style?: StyleProp<ViewStyle>
}

export function Card({children, style}: CardProps) {
  const styles = useThemedStyles(kitStyles)
  return <View style={[styles.card, style]}>{children}</View>
}
