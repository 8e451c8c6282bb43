import X from 'lucide-react-native/icons/x'
import {IconButton} from './IconButton'

interface CloseButtonProps {
  /** Accessible name, which says what is closed. */
  label: string
  onPress: () => void
}

/** The round close button in a sheet's header. */
export const CloseButton = ({label, onPress}: CloseButtonProps) => (
  <IconButton
    round
    icon={X}
    accessibilityLabel={label}
    onPress={onPress}
    style={{width: 36, height: 36}}
  />
)
