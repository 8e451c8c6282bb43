import ArrowLeft from 'lucide-react-native/icons/arrow-left'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import Clock from 'lucide-react-native/icons/clock'
import Ellipsis from 'lucide-react-native/icons/ellipsis'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import type {LucideIcon} from 'lucide-react-native'
import {useEffect} from 'react'
import {Pressable, ScrollView, StyleSheet, View} from 'react-native'
import type {AiChatMessage} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import {IconButton} from '@/ui/kit/IconButton'
import {TabLoadingState} from '@/ui/loaders/TabLoadingState'
import {AIIcon} from '@/ui/marks/AIIcon'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {aiScreenCopy} from '../copy'
import {ChatComposer} from './ChatComposer'
import {ChatMessageBubble} from './ChatMessageBubble'
import {getScopeLabel, toChatScope} from './chatScope'
import {ChatTypingIndicator} from './ChatTypingIndicator'
import type {Conversation, ConversationState} from './conversation'
import {useChatDictation} from './useChatDictation'
import {useAutoScrollToEnd} from './useAutoScrollToEnd'
import {useAnnounceAnswer} from './useAnnounceAnswer'

interface ProjectManagerChatProps {
  conversation: Conversation
  state: ConversationState
}

const NO_MESSAGES: AiChatMessage[] = []

/** The open chat with the assistant: header, messages and composer. */
export function ProjectManagerChat({conversation, state}: ProjectManagerChatProps) {
  const {sessionId, draft} = state
  const thread = useDataSelector(data =>
    sessionId === null ? undefined : data.aiState.chatsBySession[sessionId],
  )
  const messages = thread?.messages ?? NO_MESSAGES
  const isLoading = thread?.loading ?? false
  const isBusy = state.isSending || (thread?.generating ?? false)
  const error = thread?.error || state.error

  const isMissing = sessionId !== null && thread === undefined
  useEffect(() => {
    if (isMissing) conversation.reloadMessages()
  }, [conversation, isMissing])

  const {list, hasNews, onScroll, onLayoutChange, showNewest, pin} = useAutoScrollToEnd(
    messages,
    sessionId,
  )
  useAnnounceAnswer(messages.at(-1), isBusy, sessionId)
  const voice = useChatDictation(state, conversation)
  return (
    <View style={styles.chat}>
      <ChatHeader conversation={conversation} state={state} />
      {/* Above the list instead of inside, where users at the newest message wouldn't see it. */}
      {error && <ErrorRow text={error} />}
      <View style={styles.body}>
        <ScrollView
          ref={list}
          showsVerticalScrollIndicator={false}
          keyboardShouldPersistTaps="handled"
          scrollEventThrottle={16}
          onScroll={onScroll}
          onContentSizeChange={onLayoutChange}
          onLayout={onLayoutChange}
          contentContainerStyle={[styles.messages, messages.length === 0 && styles.centred]}
        >
          {isLoading && <TabLoadingState variant="compact" />}
          {!isLoading && messages.length === 0 && <ChatEmptyState text={aiScreenCopy.emptyText} />}
          {messages.map(message => (
            <ChatMessageBubble key={message.id} message={message} />
          ))}
          {isBusy && <ChatTypingIndicator />}
        </ScrollView>
        {hasNews && <NewMessageChip onPress={showNewest} />}
      </View>
      <ChatComposer
        value={draft}
        loading={isBusy || voice.isSending}
        placeholder={aiScreenCopy.placeholder}
        voiceBars={voice.bars}
        voiceDisabled={voice.disabled}
        voiceStatus={voice.status}
        onChangeText={conversation.setDraft}
        onFocus={pin}
        onSend={voice.send}
        onVoicePress={voice.toggle}
      />
    </View>
  )
}

function ChatHeader({conversation, state}: ProjectManagerChatProps) {
  const themed = useThemedStyles(chatStyles)
  const colors = useColors()
  const workspaces = useDataSelector(data => data.workspaces)
  const scope = getScopeLabel(toChatScope(state.scopeId, workspaces))
  return (
    <View style={styles.header}>
      <HeaderButton icon={ArrowLeft} label={aiScreenCopy.back} onPress={conversation.close} />
      <View style={styles.words}>
        <TruncatedText accessibilityRole="header" numberOfLines={1} style={themed.title}>
          {aiScreenCopy.chatTitle}
        </TruncatedText>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={aiScreenCopy.scopeLabel(scope)}
          hitSlop={{top: 2, bottom: 12, left: 6, right: 12}}
          onPress={() => conversation.showSheet('scope')}
          style={({pressed}) => [styles.scope, pressed && styles.pressed]}
        >
          <TruncatedText numberOfLines={1} style={themed.scope}>
            {scope}
          </TruncatedText>
          <ChevronDown size={13} color={colors.muted} />
        </Pressable>
      </View>
      <HeaderButton
        icon={Clock}
        label={aiScreenCopy.history}
        onPress={() => conversation.showSheet('history')}
      />
      <HeaderButton
        icon={Ellipsis}
        label={aiScreenCopy.chatMenu}
        onPress={() => conversation.showSheet('menu')}
      />
    </View>
  )
}

interface HeaderButtonProps {
  icon: LucideIcon
  label: string
  onPress: () => void
}

const HeaderButton = ({icon, label, onPress}: HeaderButtonProps) => (
  <IconButton icon={icon} iconSize={19} accessibilityLabel={label} hitSlop={3} onPress={onPress} />
)

function ErrorRow({text}: {text: string}) {
  const themed = useThemedStyles(chatStyles)
  const colors = useColors()
  return (
    <View role="alert" style={themed.error}>
      <TriangleAlert size={16} color={colors.rose} />
      <Text style={themed.errorText}>{text}</Text>
    </View>
  )
}

function ChatEmptyState({text}: {text: string}) {
  const themed = useThemedStyles(chatStyles)
  return (
    <View style={styles.empty}>
      <View style={styles.mark}>
        <AIIcon size={42} />
      </View>
      <Text style={themed.emptyText}>{text}</Text>
    </View>
  )
}

function NewMessageChip({onPress}: {onPress: () => void}) {
  const themed = useThemedStyles(chatStyles)
  const colors = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      hitSlop={6}
      onPress={onPress}
      style={({pressed}) => [themed.chip, pressed && styles.pressed]}
    >
      <Text style={themed.chipText}>{aiScreenCopy.newMessage}</Text>
      <ChevronDown size={14} color={colors.amber} />
    </Pressable>
  )
}

const styles = StyleSheet.create({
  chat: {flex: 1, minHeight: 0},
  header: {flexDirection: 'row', alignItems: 'center', gap: 8, paddingTop: 6, paddingBottom: 10},
  words: {flex: 1, minWidth: 0},
  scope: {
    alignSelf: 'flex-start',
    maxWidth: '100%',
    flexDirection: 'row',
    alignItems: 'center',
    gap: 3,
  },
  pressed: {opacity: 0.72},
  body: {flex: 1, minHeight: 0},
  messages: {flexGrow: 1, gap: 14, paddingHorizontal: 4, paddingTop: 6, paddingBottom: 14},
  centred: {justifyContent: 'center'},
  empty: {alignItems: 'center', gap: 10, paddingHorizontal: 24},
  mark: {width: 56, height: 56, alignItems: 'center', justifyContent: 'center'},
})

const chatStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 17, lineHeight: 22, fontWeight: '600', color: colors.ink},
    scope: {flexShrink: 1, fontSize: 12, lineHeight: 16, color: colors.muted},
    error: {
      marginBottom: 6,
      padding: 12,
      borderRadius: 12,
      flexDirection: 'row',
      gap: 8,
      backgroundColor: colors.roseSoft,
    },
    errorText: {flex: 1, fontSize: 13, lineHeight: 18, color: colors.ink},
    emptyText: {fontSize: 13, lineHeight: 19, textAlign: 'center', color: colors.muted},
    chip: {
      position: 'absolute',
      bottom: 8,
      alignSelf: 'center',
      minHeight: 34,
      paddingHorizontal: 14,
      borderRadius: 17,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 5,
      boxShadow: '0 4px 14px rgba(17, 24, 39, 0.14)',
    },
    chipText: {fontSize: 12, fontWeight: '500', color: colors.amber},
  })
