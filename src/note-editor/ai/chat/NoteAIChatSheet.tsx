import {useEffect, useMemo, useSyncExternalStore} from 'react'
import {StyleSheet, View} from 'react-native'
import {useAutoScrollToEnd} from '@/assistant/chat/useAutoScrollToEnd'
import {useAuth} from '@/auth/AuthProvider'
import type {Note} from '@/data/types'
import {useKeepAwake} from '@/platform/keepAwake'
import {Sheet} from '@/ui/Sheet'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {noteAiCopy} from '../copy'
import {EmptyState, RunningState} from '../panels'
import {ChatComposer} from './ChatComposer'
import type {NoteAIChatMessage} from './messages'
import {createNoteChat} from './noteChat'

interface NoteAIChatSheetProps {
  note: Pick<Note, 'id'>
  visible: boolean
  onClose: () => void
}

const SNAP_POINTS = ['72%']

/** A chat in which AI answers questions about a note. */
export function NoteAIChatSheet({note, visible, onClose}: NoteAIChatSheetProps) {
  const themed = useThemedStyles(chatStyles)
  const {apiFetch} = useAuth()
  const chat = useMemo(() => createNoteChat(apiFetch, note.id), [apiFetch, note.id])
  useEffect(() => {
    if (!visible) return undefined
    void chat.open()
    return () => chat.close()
  }, [chat, visible])
  const state = useSyncExternalStore(chat.subscribe, chat.get, chat.get)
  const {messages, isLoading, isSending, errorText} = state
  useKeepAwake('tandeo-note-chat', visible && isSending)
  const {list} = useAutoScrollToEnd(messages)
  return (
    <Sheet
      visible={visible}
      title={noteAiCopy.askTitle}
      snapPoints={SNAP_POINTS}
      contentPaddingBottom="compact"
      fixedHeader
      scrollRef={list}
      footer={
        <ChatComposer
          value={state.input}
          isLocked={isLoading || isSending}
          isSending={isSending}
          onChangeText={chat.type}
          onSend={() => void chat.send()}
        />
      }
      onClose={onClose}
    >
      <View style={styles.body}>
        {errorText !== '' && (
          <Text role="alert" style={themed.error}>
            {errorText}
          </Text>
        )}
        {isLoading && <RunningState text={noteAiCopy.loadingChat} />}
        {!isLoading && messages.length === 0 && (
          <EmptyState title={noteAiCopy.askEmptyTitle} text={noteAiCopy.askEmptyDescription} />
        )}
        {messages.map(message => (
          <Bubble key={message.id} message={message} />
        ))}
      </View>
    </Sheet>
  )
}

function Bubble({message: {role, content}}: {message: NoteAIChatMessage}) {
  const themed = useThemedStyles(chatStyles)
  const isOwn = role === 'user'
  return (
    <View style={[styles.bubble, isOwn ? themed.own : themed.answer]}>
      <Text selectable style={[themed.text, isOwn && themed.ownText]}>
        {content}
      </Text>
    </View>
  )
}

const styles = StyleSheet.create({
  body: {gap: 10},
  bubble: {maxWidth: '88%', paddingHorizontal: 14, paddingVertical: 10, borderRadius: 16},
})

const chatStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    error: {fontSize: 14, lineHeight: 19, color: colors.rose},
    own: {
      alignSelf: 'flex-end',
      borderBottomRightRadius: 5,
      backgroundColor: colors.selectedFill,
    },
    answer: {alignSelf: 'flex-start', borderBottomLeftRadius: 5, backgroundColor: colors.cream},
    text: {fontSize: 15, lineHeight: 21, color: colors.text},
    ownText: {color: colors.selectedInk},
  })
