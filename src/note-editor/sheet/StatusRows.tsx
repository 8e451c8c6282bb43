import CalendarDays from 'lucide-react-native/icons/calendar-days'
import {Pressable, StyleSheet, View} from 'react-native'
import type {CalendarEvent, Workspace} from '@/data/types'
import {Button} from '@/ui/kit/Button'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {radii, type ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {noteEditorCopy} from '../copy'
import {getMeetingDetail} from './meeting'
import type {StatusLine} from './statusLine'

/** The note's workspace. */
export function WorkspaceChip({workspace: {name, color}}: {workspace: Workspace}) {
  const themed = useThemedStyles(rowStyles)
  const tone = color || themed.chipDot.backgroundColor
  return (
    <View style={[styles.chip, {backgroundColor: `${tone}20`}]}>
      <View style={[themed.chipDot, {backgroundColor: tone}]} />
      <TruncatedText numberOfLines={1} style={themed.chipText}>
        {name}
      </TruncatedText>
    </View>
  )
}

interface StatusRowProps {
  line: StatusLine | null
  onRetry: () => void
}

export function StatusRow({line, onRetry}: StatusRowProps) {
  const themed = useThemedStyles(rowStyles)
  return (
    <>
      {/* Always rendered, because screen readers only announce changes of an existing live region. */}
      <View aria-live="polite">
        {line && <Text style={[themed.line, line.isError && themed.error]}>{line.text}</Text>}
      </View>
      {line?.canRetry && (
        <Button
          tone="soft"
          label={noteEditorCopy.accessRetry}
          onPress={onRetry}
          style={styles.retry}
        />
      )}
    </>
  )
}

export function SaveErrorRow() {
  const themed = useThemedStyles(rowStyles)
  return (
    <View role="alert">
      <Text style={[themed.line, themed.error]}>{noteEditorCopy.saveError}</Text>
    </View>
  )
}

interface MeetingCardProps {
  event: CalendarEvent
  onPress: () => void
}

/** The calendar event to which the note belongs. */
export function MeetingCard({event, onPress}: MeetingCardProps) {
  const themed = useThemedStyles(rowStyles)
  const {amber} = useColors()
  const title = event.title || noteEditorCopy.untitled
  const detail = getMeetingDetail(event)
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={noteEditorCopy.openMeeting(title)}
      onPress={onPress}
      style={({pressed}) => [themed.meeting, pressed && styles.pressed]}
    >
      <CalendarDays size={18} color={amber} />
      <View style={styles.words}>
        <Text style={themed.small}>{noteEditorCopy.meeting}</Text>
        <TruncatedText numberOfLines={1} style={themed.meetingTitle}>
          {title}
        </TruncatedText>
        {detail !== '' && <Text style={themed.small}>{detail}</Text>}
      </View>
      <Text style={themed.open}>{noteEditorCopy.openInCalendar}</Text>
    </Pressable>
  )
}

const styles = StyleSheet.create({
  chip: {
    alignSelf: 'flex-start',
    maxWidth: '80%',
    minHeight: 26,
    marginHorizontal: 20,
    marginTop: 4,
    paddingHorizontal: 10,
    paddingVertical: 3,
    borderRadius: 13,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 6,
  },
  retry: {alignSelf: 'flex-start', minHeight: 38, marginHorizontal: 20, marginTop: 6},
  words: {flex: 1, minWidth: 0, gap: 1},
  pressed: {opacity: 0.72},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    chipDot: {width: 6, height: 6, borderRadius: 3, backgroundColor: colors.amber},
    chipText: {flexShrink: 1, fontSize: 12, fontWeight: '500', color: colors.text},
    line: {marginHorizontal: 20, marginTop: 4, fontSize: 13, lineHeight: 18, color: colors.muted},
    error: {color: colors.rose},
    meeting: {
      marginHorizontal: 16,
      marginTop: 8,
      paddingHorizontal: 14,
      paddingVertical: 10,
      borderRadius: radii.lg,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 12,
    },
    small: {fontSize: 11, lineHeight: 15, color: colors.muted},
    meetingTitle: {fontSize: 14, lineHeight: 18, fontWeight: '600', color: colors.ink},
    open: {maxWidth: 96, fontSize: 12, fontWeight: '600', textAlign: 'right', color: colors.amber},
  })
