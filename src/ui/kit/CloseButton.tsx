import X from 'lucide-react-native/icons/x'
import {Pressable} from 'react-native'
import {useColors} from '../theme/ThemeProvider'

interface CloseButtonProps {
  /** What a screen reader calls it: it names what closes. */
  label: string
  onPress: () => void
}

/** The round cross in a sheet's head. */
export function CloseButton({label, onPress}: CloseButtonProps) {
  const {ink, cream} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={label}
      onPress={onPress}
      style={({pressed}) => ({
        width: 36,
        height: 36,
        borderRadius: 18,
        alignItems: 'center',
        justifyContent: 'center',
        backgroundColor: cream,
        opacity: pressed ? 0.78 : 1,
      })}
    >
      <X size={18} color={ink} />
    </Pressable>
  )
}
