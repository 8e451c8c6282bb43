import {StyleSheet, View} from 'react-native'
import type {TaskRunInputRequest} from '@/data/model/aiTypes'
import {miscCopy} from '@/i18n/miscCopy'
import {AIIconMini} from '@/ui/marks/AIIconMini'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AnswerFields} from '../../answers/AnswerFields'
import type {AnswerFieldsProps} from '../../answers/fieldProps'
import {getTaskRunInputRequestMessage} from '../../answers/hitlAnswers'

interface WaitingInputProps extends Omit<AnswerFieldsProps, 'request' | 'texts' | 'testID'> {
  request: TaskRunInputRequest
  /** Error of the last attempt to send the answer. */
  error: string | null
}

/** Shows the questions of task help with fields for the answers. */
export function WaitingInput({request, error, ...fields}: WaitingInputProps) {
  const styles = useThemedStyles(inputStyles)
  const {amber} = useColors()
  const {needsInput, requestFallback} = miscCopy.helpTask
  return (
    <View testID="task-help-hitl" style={styles.form}>
      <View style={styles.words}>
        <View style={styles.eyebrow}>
          <AIIconMini size={17} color={amber} />
          <Text style={styles.eyebrowText}>{needsInput}</Text>
        </View>
        <Text accessibilityRole="header" testID="task-help-request-message" style={styles.message}>
          {getTaskRunInputRequestMessage(request) || requestFallback}
        </Text>
      </View>
      <AnswerFields request={request} texts={miscCopy.helpTask} testID="task-help" {...fields} />
      {error && (
        <Text role="alert" testID="task-help-submit-error" style={styles.error}>
          {error}
        </Text>
      )}
    </View>
  )
}

const inputStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    form: {padding: 12, gap: 14, borderRadius: radii.xl, backgroundColor: colors.amberSoft},
    words: {paddingHorizontal: 4, paddingTop: 4, gap: 6},
    eyebrow: {flexDirection: 'row', alignItems: 'center', gap: 7},
    eyebrowText: {
      flexShrink: 1,
      fontSize: 12,
      lineHeight: 16,
      fontWeight: '600',
      letterSpacing: 0.4,
      textTransform: 'uppercase',
      color: colors.amber,
    },
    message: {fontSize: 18, lineHeight: 25, fontWeight: '600', color: colors.ink},
    error: {paddingHorizontal: 4, fontSize: 14, lineHeight: 20, color: colors.rose},
  })
