import {memo} from 'react'
import {StyleSheet, View} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {readLine, type Span, splitLines} from './richText'

export function AssistantRichText({content}: {content: string}) {
  return (
    <View style={styles.blocks}>
      {splitLines(content).map((line, index) => (
        // The index is a stable key, because a streamed answer only grows at its end.
        // oxlint-disable-next-line react/no-array-index-key
        <BlockView key={index} line={line} />
      ))}
    </View>
  )
}

/** Takes the text, so that `memo` skips complete lines while an answer is streamed. */
const BlockView = memo(function BlockView({line}: {line: string}) {
  const themed = useThemedStyles(textStyles)
  const block = readLine(line)
  if (block.kind === 'heading') {
    return (
      <Text selectable accessibilityRole="header" style={themed.heading}>
        <Spans spans={block.spans} />
      </Text>
    )
  }
  const paragraph = (
    <Text selectable style={[themed.paragraph, block.kind === 'row' && styles.rowText]}>
      <Spans spans={block.spans} />
    </Text>
  )
  if (block.kind === 'paragraph') return paragraph
  return (
    <View style={styles.row}>
      <Text style={themed.marker}>{block.marker}</Text>
      {paragraph}
    </View>
  )
})

function Spans({spans}: {spans: readonly Span[]}) {
  const themed = useThemedStyles(textStyles)
  return spans.map(({text, isBold}, index) =>
    isBold ? (
      // oxlint-disable-next-line react/no-array-index-key
      <Text key={index} style={themed.bold}>
        {text}
      </Text>
    ) : (
      text
    ),
  )
}

const styles = StyleSheet.create({
  blocks: {gap: 8},
  row: {flexDirection: 'row', alignItems: 'flex-start', gap: 8},
  rowText: {flex: 1, minWidth: 0},
})

const textStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    paragraph: {fontSize: 13, lineHeight: 19, color: colors.ink},
    bold: {fontWeight: '500', color: colors.ink},
    // Longer numbers widen the marker.
    marker: {
      minWidth: 18,
      flexShrink: 0,
      fontSize: 12,
      lineHeight: 19,
      fontWeight: '500',
      color: colors.muted,
    },
  })
