import Check from 'lucide-react-native/icons/check'
import {useEffect, useState} from 'react'
import {ActivityIndicator, StyleSheet, View} from 'react-native'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AiSheetCard} from '../aiSheet/AiSheetCard'
import {todayAiCopy} from '../aiCopy'
import {todayCopy} from '../copy'

export const PLAN_STEP_INTERVAL_MS = 700

/**
 * Advances on a timer, because the service reports no progress. The last step stays active until
 * the response arrives.
 */
function useProgress(lineCount: number) {
  const [line, setLine] = useState(0)
  const lastLine = lineCount - 1
  const isLast = line >= lastLine
  useEffect(() => {
    if (isLast) return
    const showNextLine = () => setLine(current => Math.min(lastLine, current + 1))
    const timer = setInterval(showNextLine, PLAN_STEP_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [lastLine, isLast])
  return line
}

export function PlanGenerating({onCancel}: {onCancel: () => void}) {
  const themed = useThemedStyles(progressStyles)
  const colors = useColors()
  const {planSheet} = todayCopy
  const {generationSteps} = todayAiCopy
  const current = useProgress(generationSteps.length)
  return (
    <AiSheetCard
      picture={<ActivityIndicator size="large" color={colors.amber} />}
      title={planSheet.generating}
      text={planSheet.generatingHint}
    >
      <View style={styles.lines}>
        {generationSteps.map((text, line) => (
          <View key={text} style={styles.line}>
            <View
              style={[
                themed.badge,
                line < current && themed.done,
                line === current && themed.current,
              ]}
            >
              {line < current ? (
                <Check size={14} color={colors.green} />
              ) : (
                <Text style={[themed.number, line === current && {color: colors.amber}]}>
                  {line + 1}
                </Text>
              )}
            </View>
            <Text style={[themed.text, line <= current && themed.reached]}>{text}</Text>
          </View>
        ))}
      </View>
      <PrimaryButton
        variant="outline"
        label={planSheet.cancel}
        onPress={onCancel}
        style={styles.wide}
      />
    </AiSheetCard>
  )
}

const styles = StyleSheet.create({
  lines: {alignSelf: 'stretch', gap: 10},
  line: {flexDirection: 'row', alignItems: 'center', gap: 10},
  wide: {alignSelf: 'stretch'},
})

const progressStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    badge: {
      width: 26,
      height: 26,
      borderRadius: 13,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    done: {backgroundColor: colors.greenSoft},
    current: {backgroundColor: colors.amberSoft},
    number: {fontSize: 12, fontWeight: '600', color: colors.muted},
    text: {flex: 1, fontSize: 14, lineHeight: 20, color: colors.muted},
    reached: {fontWeight: '500', color: colors.ink},
  })
