import {Pressable, type StyleProp, type ViewStyle} from 'react-native'
import {Ionicon, type IoniconName} from './Ionicon'
import {useColors, useThemedStyles} from '../theme/ThemeProvider'
import {kitStyles} from './kitStyles'

interface IconButtonProps {
  icon: IoniconName
  onPress: () => void
  /** What a screen reader calls it: the glyph says nothing. */
  accessibilityLabel: string
  disabled?: boolean
  color?: string
  style?: StyleProp<ViewStyle>
  testID?: string
}

export function IconButton({icon, color, style, ...rest}: IconButtonProps) {
  const styles = useThemedStyles(kitStyles)
  const colors = useColors()
  return (
    <Pressable
      {...rest}
      accessibilityRole="button"
      style={({pressed}) => [styles.iconButton, pressed && {opacity: 0.72}, style]}
    >
      <Ionicon name={icon} size={18} color={color ?? colors.ink} />
    </Pressable>
  )
}
