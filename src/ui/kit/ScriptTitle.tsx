import {type ComponentProps, useState} from 'react'
import {StyleSheet} from 'react-native'
import {Text} from '../Text'

/** What the handwritten letters need above and below their line. */
const OVERHANG = 14

/** A large title in the handwritten face, whose strokes reach past the line and the last letter. */
export function ScriptTitle({style, children, ...rest}: ComponentProps<typeof Text>) {
  const {lineHeight, marginBottom} = StyleSheet.flatten(style) ?? {}
  const [lines, setLines] = useState(1)
  const margin = typeof marginBottom === 'number' ? marginBottom : 0
  return (
    <Text
      // Large enough for everybody; larger, it would only be cut. A limit would hold for the letters, not for
      // their line.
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
