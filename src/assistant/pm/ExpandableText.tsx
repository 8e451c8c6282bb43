import {useState} from 'react'
import {
  type LayoutChangeEvent,
  Pressable,
  StyleSheet,
  useWindowDimensions,
  View,
} from 'react-native'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {pmCopy} from './copy'

const LINE_HEIGHT = 24
const LINES_SHOWN = 4

/**
 * Truncates a long text, with a button to expand it. Use the text as `key`, so that a new text is
 * truncated again.
 */
export function ExpandableText({text}: {text: string}) {
  const themed = useThemedStyles(explanationStyles)
  const {fontScale} = useWindowDimensions()
  const [measured, setMeasured] = useState<{width: number; isLong: boolean} | null>(null)
  const [isOpen, setOpen] = useState(false)
  const isLong = measured?.isLong ?? false
  const isCut = isLong && !isOpen

  const measure = ({nativeEvent}: LayoutChangeEvent) => {
    const {height} = nativeEvent.layout
    const width = Math.round(nativeEvent.layout.width)
    // The length can only be measured while the text isn't truncated.
    if (!isCut) setMeasured({width, isLong: height > LINE_HEIGHT * LINES_SHOWN * fontScale + 1})
    else if (width !== measured?.width) setMeasured(null)
  }
  return (
    <View>
      <Text
        selectable
        numberOfLines={isCut ? LINES_SHOWN : undefined}
        onLayout={measure}
        style={themed.text}
      >
        {text}
      </Text>
      {isLong && (
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={isOpen ? pmCopy.collapseExplanation : pmCopy.expandExplanation}
          aria-expanded={isOpen}
          hitSlop={10}
          onPress={() => setOpen(!isOpen)}
          style={({pressed}) => [styles.toggle, pressed && styles.pressed]}
        >
          <Text style={themed.toggle}>{isOpen ? pmCopy.collapse : pmCopy.showMore}</Text>
        </Pressable>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  toggle: {alignSelf: 'flex-start', paddingTop: 6},
  pressed: {opacity: 0.72},
})

const explanationStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    text: {fontSize: 15, lineHeight: LINE_HEIGHT, color: colors.text},
    toggle: {fontSize: 13, lineHeight: 18, fontWeight: '600', color: colors.amber},
  })
