import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import type {TaskRunInputOption, TaskRunInputQuestion} from '@/data/model/aiTypes'
import {aiQuestionStyles} from '@/ui/aiQuestionStyles'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import type {AnswerFieldsProps, AnswerTexts} from './fieldProps'
import {
  isTaskRunQuestionMultiple,
  isTaskRunQuestionText,
  isTaskRunQuestionTextarea,
  toggleAnswerOption,
  toggleSkippedQuestion,
  setAnswerText,
} from './hitlAnswers'

interface QuestionBlockProps extends Omit<AnswerFieldsProps, 'request'> {
  question: TaskRunInputQuestion
  /** Number of the question, starting at 1. */
  number: number
}

/** A question with its options, a text field and a button to skip it. */
export function QuestionBlock({
  question,
  number,
  draft,
  onChange,
  disabled,
  texts,
  testID,
}: QuestionBlockProps) {
  const themed = useThemedStyles(aiQuestionStyles)
  const colors = useColors()
  const isLarge = useLargeText()
  const {id, text, options} = question
  const isSkipped = draft.skippedQuestionIds.includes(id)
  const isMultiple = isTaskRunQuestionMultiple(question)
  const skipLabel = isSkipped ? texts.restoreQuestion : texts.skipQuestion
  const name = (part: string) => testID && `${testID}-${part}-${id}`
  return (
    <View testID={name('question')} style={[themed.block, isSkipped && styles.skipped]}>
      <View style={[styles.heading, isLarge && styles.largeHeading]}>
        <View style={themed.badge}>
          <Text style={themed.number}>{number}</Text>
        </View>
        <Text style={[themed.question, styles.question, isLarge && styles.largeQuestion]}>
          {text}
          {question.required && <Text style={{color: colors.rose}}> *</Text>}
        </Text>
        {question.allowSkip && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={`${skipLabel}: ${text}`}
            disabled={disabled}
            hitSlop={10}
            onPress={() => onChange(now => toggleSkippedQuestion(now, id))}
            testID={name('skip')}
            style={({pressed}) => [styles.skip, pressed && styles.pressed]}
          >
            <Text style={themed.skip}>{skipLabel}</Text>
          </Pressable>
        )}
      </View>
      {isSkipped && <Text style={themed.hint}>{texts.questionSkipped}</Text>}
      {!isSkipped && options.length > 0 && (
        <View role="radiogroup" aria-label={text} style={styles.options}>
          {options.map((option, index) => (
            <OptionChip
              key={option.id?.trim() || `${index}:${option.label}`}
              option={option}
              isMultiple={isMultiple}
              chosenIds={draft.selectedOptionIds[id]}
              disabled={disabled}
              texts={texts}
              testID={name('option')}
              onPress={optionId =>
                onChange(now => toggleAnswerOption(now, id, optionId, isMultiple))
              }
            />
          ))}
        </View>
      )}
      {!isSkipped && (
        <BottomSheetTextInput
          accessibilityLabel={texts.questionComment ? `${text}. ${texts.questionComment}` : text}
          value={draft.questionTexts[id] ?? ''}
          onChangeText={value => onChange(now => setAnswerText(now, id, value))}
          placeholder={
            isTaskRunQuestionText(question)
              ? question.placeholder || texts.answerPlaceholder
              : texts.customOptionPlaceholder
          }
          placeholderTextColor={colors.faint}
          editable={!disabled}
          multiline
          testID={name('question-text')}
          style={[
            themed.field,
            isTaskRunQuestionTextarea(question) && styles.tall,
            AUTO_GROW_INPUT_STYLE,
          ]}
        />
      )}
    </View>
  )
}

interface OptionChipProps {
  option: TaskRunInputOption
  isMultiple: boolean
  chosenIds: readonly string[] | undefined
  disabled: boolean
  texts: AnswerTexts
  testID?: string
  onPress: (optionId: string) => void
}

/**
 * An option of a question. Options without an ID can't be sent to the service, so they are
 * disabled.
 */
function OptionChip({
  option,
  isMultiple,
  chosenIds,
  disabled,
  texts,
  testID,
  onPress,
}: OptionChipProps) {
  const themed = useThemedStyles(aiQuestionStyles)
  const {amber} = useColors()
  const {label} = option
  const id = option.id?.trim() ?? ''
  const isChosen = id !== '' && (chosenIds?.includes(id) ?? false)
  const accessibleLabel =
    id === '' ? texts.unavailableOption(label) : isChosen ? texts.selectedOption?.(label) : label
  return (
    <Pressable
      role={isMultiple ? 'checkbox' : 'radio'}
      aria-checked={isChosen}
      aria-label={accessibleLabel ?? label}
      disabled={disabled || id === ''}
      onPress={() => onPress(id)}
      testID={testID && id ? `${testID}-${id}` : undefined}
      style={({pressed}) => [
        themed.option,
        isChosen && themed.chosen,
        id === '' && styles.unavailable,
        pressed && styles.pressed,
      ]}
    >
      {isChosen && <Check size={15} color={amber} strokeWidth={2.4} />}
      <Text style={themed.optionLabel}>{label}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  skipped: {opacity: 0.72},
  pressed: {opacity: 0.7},
  unavailable: {opacity: 0.46},
  heading: {flexDirection: 'row', alignItems: 'flex-start', gap: 9},
  question: {flex: 1, minWidth: 0},
  // With large text, the skip button wraps below the question.
  largeHeading: {flexWrap: 'wrap'},
  largeQuestion: {flexBasis: '80%'},
  skip: {marginLeft: 'auto'},
  options: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
  tall: {minHeight: 88},
})
