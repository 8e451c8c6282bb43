import {Pressable, type PressableProps, StyleSheet} from 'react-native'

interface WindowBackdropProps extends Pick<PressableProps, 'onPress' | 'disabled'> {
  tint?: string
}

/**
 * The room around a window's panel, which closes it. The back key says the same to those who can't see
 * it, so neither a screen reader nor the keyboard stops here.
 */
export const WindowBackdrop = ({tint, ...press}: WindowBackdropProps) => (
  <Pressable
    {...press}
    accessible={false}
    importantForAccessibility="no"
    focusable={false}
    tabIndex={-1}
    style={[styles.backdrop, {backgroundColor: tint}]}
  />
)

const styles = StyleSheet.create({
  backdrop: {
    ...StyleSheet.absoluteFill,
    cursor: 'auto',
    // A browser begins a window here, which would put a ring around the whole screen.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
})
