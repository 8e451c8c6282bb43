import FileText from 'lucide-react-native/icons/file-text'
import {useRouter} from 'expo-router'
import {Pressable, StyleSheet, View} from 'react-native'
import {useDataSelector} from '@/data/context'
import {isCallRecordingNote} from '@/data/model/audioMetadata'
import {sortByUpdatedAt} from '@/data/model/lists'
import type {Note} from '@/data/types'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {eventEditorCopy} from '../copy'

const findMeetingNote = (notes: readonly Note[], eventId: string): Note | undefined =>
  sortByUpdatedAt(notes.filter(note => note.eventId === eventId && isCallRecordingNote(note)))[0]

interface MeetingNoteCardProps {
  eventId: string
  onLeave: (then: () => void) => void
}

/** Opens the note of the event's recorded call. */
export function MeetingNoteCard({eventId, onLeave}: MeetingNoteCardProps) {
  const note = useDataSelector(data => findMeetingNote(data.notes, eventId))
  const router = useRouter()
  const themed = useThemedStyles(cardStyles)
  const {amber} = useColors()
  if (!note) return null
  const {meetingNoteReady, openSummaryAction, openSummary, untitled} = eventEditorCopy
  const title = note.title || untitled
  const open = () =>
    requestAnimationFrame(() => router.push(`/notes?openNoteId=${encodeURIComponent(note.id)}`))
  return (
    <Pressable
      accessibilityRole="link"
      accessibilityLabel={openSummary(title)}
      onPress={() => onLeave(open)}
      style={({pressed}) => [themed.card, pressed && styles.pressed]}
    >
      <FileText size={20} color={amber} />
      <View style={styles.words}>
        <Text style={themed.label}>{meetingNoteReady}</Text>
        <TruncatedText numberOfLines={2} style={themed.title}>
          {title}
        </TruncatedText>
      </View>
      <Text style={themed.action}>{openSummaryAction}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  words: {flex: 1, minWidth: 0, gap: 2},
  pressed: {opacity: 0.78},
})

const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 56,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: 14,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 10,
      backgroundColor: colors.amberSoft,
    },
    label: {fontSize: 10, fontWeight: '600', textTransform: 'uppercase', color: colors.muted},
    title: {fontSize: 14, fontWeight: '500', color: colors.ink},
    action: {flexShrink: 0, fontSize: 12, fontWeight: '600', color: colors.amber},
  })
