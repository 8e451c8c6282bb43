/*
 * Draws two text buttons side by side, one for each value of `isWholeSeries`, and reports the
 * value of the pressed one through `onChange`. The choice belongs to the caller, so the highlight
 * moves only when a new `isWholeSeries` comes back.
 */
import {Pressable, StyleSheet, View} from 'react-native'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'

interface SeriesScopeProps {
  oneLabel: string
  allLabel: string
  isWholeSeries: boolean
  /** Text colour of the selected option. */
  color: string
  centered?: boolean
  /**
   * Runs on every press, also when the pressed option is already the chosen one.
   */
  onChange: (isWholeSeries: boolean) => void
}

/** Selects whether changes apply to one occurrence or to the whole series. */
export function SeriesScope({
  oneLabel,
  allLabel,
  isWholeSeries,
  color,
  centered = false,
  onChange,
}: SeriesScopeProps) {
  const colors = useColors()
  return (
    <View style={[styles.scope, centered && styles.centered]}>
      {[false, true].map(isAll => {
        // False stands for the single occurrence and true for the series, so exactly one of the
        // two buttons is chosen.
        const isChosen = isWholeSeries === isAll
        return (
          <Pressable
            key={String(isAll)}
            accessibilityRole="button"
            {...selectedButtonProps(isChosen)}
            hitSlop={{top: 6, bottom: 6}}
            onPress={() => onChange(isAll)}
            style={({pressed}) => [styles.option, pressed && styles.pressed]}
          >
            <Text
              style={[
                styles.label,
                {color: isChosen ? color : colors.muted},
                isChosen && styles.chosen,
              ]}
            >
              {isAll ? allLabel : oneLabel}
            </Text>
          </Pressable>
        )
      })}
    </View>
  )
}

/**
 * An option is at least 32 high, and the hit slop adds 6 above and below, which makes 44 to touch.
 */
const styles = StyleSheet.create({
  scope: {flexDirection: 'row', gap: 20},
  centered: {justifyContent: 'center', gap: 12},
  option: {minHeight: 32, justifyContent: 'center'},
  pressed: {opacity: 0.7},
  label: {fontSize: 13},
  chosen: {fontWeight: '700'},
})
