import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import Check from 'lucide-react-native/icons/check'
import {Pressable, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {aiQuestionStyles} from '@/ui/aiQuestionStyles'
import {BottomSheetTextInput} from '@/ui/BottomSheetTextInput'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {ScriptTitle} from '@/ui/kit/ScriptTitle'
import {toggled} from '@/ui/listTools/listTools'
import {AUTO_GROW_INPUT_STYLE, Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {workspacesCopy} from '../copy'
import {isAnswered, type QuestionAnswers, type WorkspaceQuestion} from './workspaceCreatePayloads'

type Answer = QuestionAnswers[string]

interface QuestionsStepProps {
  questions: readonly WorkspaceQuestion[]
  answers: QuestionAnswers
  onAnswer: (questionId: string, answer: Answer) => void
  onComplete: () => void
}

/** The AI's questions before it creates a proposal. */
export function QuestionsStep({questions, answers, onAnswer, onComplete}: QuestionsStepProps) {
  const {ink} = useColors()
  const {bottom} = useSafeAreaInsets()
  const isReady = questions.every(({id, required}) => !required || isAnswered(answers[id]))
  return (
    <BottomSheetScrollView
      style={styles.scroll}
      contentContainerStyle={[styles.content, {paddingBottom: Math.max(bottom, 16) + 8}]}
      showsVerticalScrollIndicator={false}
      keyboardShouldPersistTaps="handled"
    >
      <ScriptTitle accessibilityRole="header" style={[styles.title, {color: ink}]}>
        {workspacesCopy.ai.clarifyTitle}
      </ScriptTitle>
      {questions.map(question => (
        <QuestionCard
          key={question.id}
          question={question}
          answer={answers[question.id]}
          onAnswer={answer => onAnswer(question.id, answer)}
        />
      ))}
      <PrimaryButton
        label={workspacesCopy.proposal.continue}
        disabled={!isReady}
        onPress={onComplete}
      />
    </BottomSheetScrollView>
  )
}

interface QuestionCardProps {
  question: WorkspaceQuestion
  answer: Answer | undefined
  onAnswer: (answer: Answer) => void
}

function QuestionCard({question, answer, onAnswer}: QuestionCardProps) {
  const themed = useThemedStyles(aiQuestionStyles)
  const {faint} = useColors()
  const {type, why_needed: why, options = [], placeholder} = question
  const {yes, no, yourAnswer} = workspacesCopy.ai
  const selectedLabels = Array.isArray(answer) ? (answer as readonly string[]) : []
  const choices = type === 'yes_no' && options.length === 0 ? [yes, no] : options
  const isMultiple = type === 'multi_select'
  return (
    <View style={themed.block}>
      <Text style={themed.question}>{question.question}</Text>
      {why && <Text style={[themed.hint, styles.why]}>{why}</Text>}
      {type === 'short_text' ? (
        <BottomSheetTextInput
          accessibilityLabel={question.question}
          value={Array.isArray(answer) ? answer.join(', ') : ((answer as string) ?? '')}
          onChangeText={onAnswer}
          placeholder={placeholder || yourAnswer}
          placeholderTextColor={faint}
          multiline
          style={[themed.field, styles.field, AUTO_GROW_INPUT_STYLE]}
        />
      ) : (
        <View
          role={isMultiple ? 'group' : 'radiogroup'}
          aria-label={question.question}
          style={styles.options}
        >
          {choices.map(label => (
            <Choice
              key={label}
              label={label}
              isMultiple={isMultiple}
              isChosen={answer === label || selectedLabels.includes(label)}
              onPress={() => onAnswer(isMultiple ? toggled(selectedLabels, label) : label)}
            />
          ))}
        </View>
      )}
    </View>
  )
}

interface ChoiceProps {
  label: string
  isMultiple: boolean
  isChosen: boolean
  onPress: () => void
}

function Choice({label, isMultiple, isChosen, onPress}: ChoiceProps) {
  const themed = useThemedStyles(aiQuestionStyles)
  const {selectedFill, selectedInk} = useColors()
  return (
    <Pressable
      role={isMultiple ? 'checkbox' : 'radio'}
      aria-checked={isChosen}
      onPress={onPress}
      style={({pressed}) => [
        themed.option,
        isChosen && {borderColor: selectedFill, backgroundColor: selectedFill},
        pressed && styles.pressed,
      ]}
    >
      {isChosen && <Check size={15} color={selectedInk} strokeWidth={2.4} style={styles.check} />}
      <Text style={[themed.optionLabel, isChosen && {color: selectedInk}]}>{label}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  scroll: {flex: 1},
  content: {paddingHorizontal: 16, gap: 14},
  title: {fontFamily: 'CaveatSemiBold', fontSize: 38, lineHeight: 42},
  why: {marginTop: -6},
  field: {minHeight: 72},
  options: {flexDirection: 'row', flexWrap: 'wrap', gap: 8},
  // Without this, a long label shrinks the icon in browsers.
  check: {flexShrink: 0},
  pressed: {opacity: 0.74},
})
