import {View} from 'react-native'
import {aiQuestionStyles} from '@/ui/aiQuestionStyles'
import {Text} from '@/ui/Text'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskRunCopy} from '../runs/copy'

/**
 * Shows the typed text of an answer that wasn't sent before its question was closed, for example
 * because another device answered it.
 */
export function UnsentAnswer({text}: {text: string}) {
  const themed = useThemedStyles(aiQuestionStyles)
  if (text === '') return null
  return (
    <View role="alert" style={themed.block}>
      <Text style={themed.hint}>{taskRunCopy.questionClosed}</Text>
      <Text selectable style={themed.optionLabel}>
        {text}
      </Text>
    </View>
  )
}
