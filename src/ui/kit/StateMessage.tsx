/*
 * Stacks an optional picture, a title, an optional text and an optional action, all centered.
 * Other view props, such as a role or test ID, go to the outer view.
 */
import type {ReactNode} from 'react'
import {StyleSheet, View, type ViewProps} from 'react-native'
import {Text} from '../Text'
import type {ThemePalette} from '../theme/palettes'
import {useThemedStyles} from '../theme/ThemeProvider'

interface StateMessageProps extends ViewProps {
  picture?: ReactNode
  title: string
  text?: string | null
  /** The action button. */
  children?: ReactNode
}

/** A title and text for loading, empty and error states. */
export function StateMessage({picture, title, text, children, style, ...view}: StateMessageProps) {
  const styles = useThemedStyles(stateStyles)
  // The title gets its extra margin of 10 for any picture other than undefined, so even null adds
  // it. Boolean turns an empty text into false; the empty string itself would become a child of
  // the View, and React Native takes strings only inside Text.
  return (
    <View {...view} style={[styles.state, style]}>
      {picture}
      <Text
        accessibilityRole="header"
        style={[styles.title, picture !== undefined && styles.below]}
      >
        {title}
      </Text>
      {Boolean(text) && <Text style={styles.text}>{text}</Text>}
      {children && <View style={styles.action}>{children}</View>}
    </View>
  )
}

const stateStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    state: {alignItems: 'center', gap: 6},
    title: {
      fontSize: 18,
      lineHeight: 24,
      fontWeight: '600',
      textAlign: 'center',
      color: colors.ink,
    },
    below: {marginTop: 10},
    text: {maxWidth: 420, fontSize: 14, lineHeight: 20, textAlign: 'center', color: colors.muted},
    action: {minWidth: 200, marginTop: 12},
  })
