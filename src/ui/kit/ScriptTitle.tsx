import {type ComponentProps, useState} from 'react'
import {StyleSheet} from 'react-native'
import {Text} from '../Text'

/** Extra height for the handwritten font, whose letters extend beyond their line. */
const OVERHANG = 14

/**
 * A large title in the handwritten font, with space for strokes that extend beyond the line and the last
 * letter.
 */
export function ScriptTitle({style, children, ...rest}: ComponentProps<typeof Text>) {
  const {lineHeight, marginBottom} = StyleSheet.flatten(style) ?? {}
  const [lines, setLines] = useState(1)
  const margin = typeof marginBottom === 'number' ? marginBottom : 0
  return (
    <Text
      // The title is already large and would be cut off if scaled. `maxFontSizeMultiplier` would limit the
      // letters but not the line height.
      allowFontScaling={false}
      onTextLayout={event => setLines(event.nativeEvent.lines.length)}
      {...rest}
      style={[
        style,
        {
          minHeight: (typeof lineHeight === 'number' ? lines * lineHeight : 0) + OVERHANG,
          marginBottom: margin - OVERHANG,
        },
      ]}
    >
      {children}
      {'\u00A0'}
    </Text>
  )
}
