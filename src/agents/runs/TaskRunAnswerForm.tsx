/*
 * Draws the two parts of answering an agent's question: the form with the message and the answer
 * fields, and the footer with the last error and the send button. Neither keeps state. The draft,
 * the busy flag and the error come in as props, and changes leave through onChange, reportSpeech
 * and onSend. While isBusy is set, both the fields and the button are disabled.
 */
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {TaskRun, TaskRunInputRequest} from '@/data/model/aiTypes'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AnswerFields} from '../answers/AnswerFields'
import {FooterButton} from '../answers/buttons'
import type {AnswerFieldsProps} from '../answers/fieldProps'
import {getTaskRunInputRequestMessage} from '../answers/hitlAnswers'
import {taskRunCopy} from './copy'

/**
 * The picked props aren't used here. They go on to AnswerFields unchanged through the rest
 * parameter.
 */
interface TaskRunAnswerFormProps extends Pick<
  AnswerFieldsProps,
  'draft' | 'onChange' | 'reportSpeech'
> {
  run: TaskRun
  request: TaskRunInputRequest
  isBusy: boolean
}

/** Shows an agent's questions with fields for the answers. */
export function TaskRunAnswerForm({run, request, isBusy, ...fields}: TaskRunAnswerFormProps) {
  const styles = useThemedStyles(formStyles)
  // The operator is || and not ??, so an empty text also falls through. A publicMessage of only
  // spaces is trimmed to an empty one and gives way to the fallback.
  const message =
    getTaskRunInputRequestMessage(request) ||
    run.publicMessage?.trim() ||
    taskRunCopy.requestFallback
  return (
    <View style={styles.form}>
      <View style={styles.words}>
        <Text style={styles.hint}>{taskRunCopy.inputRequired}</Text>
        <Text accessibilityRole="header" style={styles.message}>
          {message}
        </Text>
      </View>
      <AnswerFields request={request} disabled={isBusy} texts={taskRunCopy} {...fields} />
    </View>
  )
}

interface SendAnswerFooterProps {
  canSend: boolean
  isBusy: boolean
  /** Error of the last attempt: null if there was none, empty if there is no message for it. */
  error: string | null
  onSend: () => void
}

/**
 * With null the button offers to send, and with a string, even an empty one, it offers to retry.
 * An empty error shows only the general text, while 'Offline' is added to it after a colon. While
 * busy, the label for sending wins over both.
 */
export function SendAnswerFooter({canSend, isBusy, error, onSend}: SendAnswerFooterProps) {
  const styles = useThemedStyles(formStyles)
  // The inset replaces the padding of 12 rather than adding to it: an inset of 34 gives 34, an
  // inset of 0 gives 12.
  const {bottom} = useSafeAreaInsets()
  const {submitFailed, sending, retry, sendAnswers} = taskRunCopy
  return (
    <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
      {error !== null && (
        <Text role="alert" style={styles.error}>
          {error ? `${submitFailed}: ${error}` : submitFailed}
        </Text>
      )}
      <FooterButton
        label={isBusy ? sending : error === null ? sendAnswers : retry}
        disabled={isBusy || !canSend}
        loading={isBusy}
        onPress={onSend}
      />
    </View>
  )
}

const formStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    form: {padding: 12, gap: 14, borderRadius: radii.xl, backgroundColor: colors.amberSoft},
    words: {paddingHorizontal: 4, paddingTop: 4, gap: 4},
    hint: {fontSize: 13, lineHeight: 18, color: colors.muted},
    message: {fontSize: 18, lineHeight: 25, fontWeight: '600', color: colors.ink},
    footer: {
      paddingHorizontal: 16,
      paddingTop: 10,
      gap: 8,
      borderTopWidth: StyleSheet.hairlineWidth,
      borderTopColor: colors.border,
    },
    error: {fontSize: 13, lineHeight: 18, color: colors.rose},
  })
