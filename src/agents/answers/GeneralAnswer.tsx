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

/** Answers everything at once, typed or dictated. A recording ends with the field. */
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
  const turn = () => {
    const {isRecording, startRecording, stopRecording} = voice
    // Who goes on with the answer has read why it wasn't sent.
    onChange(now => now)
    // The recording says itself what went wrong.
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
          onPress={turn}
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
