import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import {TruncatedText} from '@/ui/TruncatedText'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {colorToRgba} from '../colorToRgba'

const FALLBACK_COLOR = '#B99062'

interface NextStepContextRowProps {
  title: string
  description?: string
  color: string
  selected: boolean
  onPress: () => void
}

export function NextStepContextRow({
  title,
  description,
  color,
  selected,
  onPress,
}: NextStepContextRowProps) {
  const themed = useThemedStyles(rowStyles)
  const colors = useColors()
  const tint = (alpha: number) => colorToRgba(color, alpha, FALLBACK_COLOR)
  return (
    <Pressable
      role="radio"
      aria-checked={selected}
      onPress={onPress}
      style={({pressed}) => [
        themed.row,
        selected && {borderColor: tint(0.16), backgroundColor: tint(0.06)},
        pressed && {opacity: 0.78},
      ]}
    >
      <View style={[styles.dot, {backgroundColor: tint(1)}]} />
      <View style={styles.words}>
        <TruncatedText numberOfLines={1} style={themed.title}>
          {title}
        </TruncatedText>
        {Boolean(description) && (
          <TruncatedText numberOfLines={1} style={themed.description}>
            {description}
          </TruncatedText>
        )}
      </View>
      {selected && <Check size={18} color={colors.ink} />}
    </Pressable>
  )
}

const styles = StyleSheet.create({
  dot: {width: 10, height: 10, borderRadius: 5},
  words: {flex: 1, minWidth: 0, gap: 1},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    row: {
      minHeight: 56,
      paddingHorizontal: 14,
      paddingVertical: 9,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.cream,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
    },
    title: {fontSize: 15, lineHeight: 20, fontWeight: '500', color: colors.ink},
    description: {fontSize: 12, lineHeight: 16, color: colors.muted},
  })
