import {View} from 'react-native'
import {aiQuestionStyles} from '@/ui/aiQuestionStyles'
import {Text} from '@/ui/Text'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskRunCopy} from '../runs/copy'

/** What somebody was still writing when the question went, answered on another device or given up. */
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
