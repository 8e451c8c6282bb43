import {View} from 'react-native'
import type {AnswerFieldsProps} from './fieldProps'
import {GeneralAnswer} from './GeneralAnswer'
import {QuestionBlock} from './QuestionBlock'

/** Fields for answering all questions of a request, for a form inside a `BottomSheet`. */
export const AnswerFields = ({request, ...rest}: AnswerFieldsProps) => (
  <View style={{gap: 12}}>
    {request.questions.map((question, index) => (
      <QuestionBlock key={question.id} question={question} number={index + 1} {...rest} />
    ))}
    <GeneralAnswer placeholder={request.freeResponsePlaceholder} {...rest} />
  </View>
)
