import {StyleSheet, View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {EventVoiceButton} from '@/editors/EventVoiceButton'
import {voiceButtonProps} from '@/editors/voiceButtonProps'
import {aiQuestionStyles} from '@/ui/aiQuestionStyles'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useReportSpeech} from '@/voice/useReportSpeech'
import type {AnswerFieldsProps} from './fieldProps'
import {appendDictatedText} from './hitlAnswers'
import {useHitlResponseVoice} from './useHitlResponseVoice'

interface GeneralAnswerProps extends Omit<AnswerFieldsProps, 'request'> {
  placeholder: string | null
}

const ignore = () => {}

/**
 * Field for one answer to the whole request, typed or dictated. Recording stops when it unmounts.
 */
export function GeneralAnswer({
  placeholder,
  draft,
  onChange,
  reportSpeech,
  disabled,
  texts,
  testID,
}: GeneralAnswerProps) {
  const themed = useThemedStyles(aiQuestionStyles)
  const {faint} = useColors()
  const {apiFetch} = useAuth()
  const voice = useHitlResponseVoice({
    apiFetch,
    onText: text => onChange(now => appendDictatedText(now, text)),
  })
  useReportSpeech(voice, reportSpeech)
  const button = voiceButtonProps(voice)
  const toggleRecording = () => {
    const {isRecording, startRecording, stopRecording} = voice
    // Counts as an edit, which clears the error of the last attempt to send.
    onChange(now => now)
    // Errors are shown through `voice.error`.
    ;(isRecording ? stopRecording() : startRecording()).catch(ignore)
  }
  return (
    <View style={themed.block}>
      <View>
        <Text style={themed.question}>{texts.generalAnswer}</Text>
        <Text style={themed.hint}>{texts.generalAnswerHint}</Text>
      </View>
      <View>
        <BottomSheetTextInput
          accessibilityLabel={texts.generalAnswer}
          value={draft.freeResponse}
          onChangeText={freeResponse => onChange(now => ({...now, freeResponse}))}
          placeholder={placeholder || texts.generalAnswerPlaceholder}
          placeholderTextColor={faint}
          editable={!disabled}
          multiline
          testID={testID && `${testID}-free-response`}
          style={[themed.field, styles.field, AUTO_GROW_INPUT_STYLE]}
        />
        <EventVoiceButton
          {...button}
          variant="inline"
          label={texts.voiceAnswer}
          disabled={disabled || button.disabled}
          onPress={toggleRecording}
          testID={testID && `${testID}-voice`}
          style={styles.voice}
        />
      </View>
      {voice.error && (
        <Text role="alert" style={themed.error}>
          {voice.error}
        </Text>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  field: {minHeight: 88, paddingRight: 52},
  voice: {position: 'absolute', right: 8, bottom: 8},
})
