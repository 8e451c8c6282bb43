import type {ComponentRef, Ref} from 'react'
import {Pressable, type PressableProps, StyleSheet, type View} from 'react-native'

interface WindowBackdropProps extends Pick<PressableProps, 'onPress' | 'disabled'> {
  ref?: Ref<ComponentRef<typeof View>>
  tint?: string
}

/**
 * The area around a window's panel. A press on it closes the window. Screen readers and keyboards skip it,
 * because they use the back key or Escape.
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
    // Browsers move the initial focus here and would show a ring around the whole screen.
    outlineStyle: 'solid',
    outlineWidth: 0,
  },
})
