import X from 'lucide-react-native/icons/x'
import {IconButton} from './IconButton'

interface CloseButtonProps {
  /** What a screen reader calls it: it names what closes. */
  label: string
  onPress: () => void
}

/** The round cross in a sheet's head. */
export const CloseButton = ({label, onPress}: CloseButtonProps) => (
  <IconButton
    round
    icon={X}
    accessibilityLabel={label}
    onPress={onPress}
    style={{width: 36, height: 36}}
  />
)
