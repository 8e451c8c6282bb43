import {memo} from 'react'
import {StyleSheet, View} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AssistantRichText} from './AssistantRichText'

/** Shows a user's message as plain text, or an answer of the assistant with formatting. */
export const ChatMessageBubble = memo(function ChatMessageBubble({
  message,
}: {
  message: AiChatMessage
}) {
  const themed = useThemedStyles(bubbleStyles)
  if (message.role !== 'user') {
    return (
      <View style={styles.answer}>
        <AssistantRichText content={message.content} />
      </View>
    )
  }
  return (
    <View style={themed.bubble}>
      <Text selectable style={themed.text}>
        {message.content}
      </Text>
    </View>
  )
})

const styles = StyleSheet.create({answer: {alignSelf: 'flex-start', width: '94%'}})

const bubbleStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    bubble: {
      alignSelf: 'flex-end',
      maxWidth: '86%',
      paddingHorizontal: 13,
      paddingVertical: 9,
      borderRadius: 16,
      borderBottomRightRadius: 5,
      backgroundColor: colors.selectedFill,
    },
    text: {fontSize: 13, lineHeight: 18, color: colors.selectedInk},
  })
