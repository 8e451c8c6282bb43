import Check from 'lucide-react-native/icons/check'
import ChevronLeft from 'lucide-react-native/icons/chevron-left'
import Trash2 from 'lucide-react-native/icons/trash-2'
import type {ReactNode} from 'react'
import {Pressable, StyleSheet, useWindowDimensions, View} from 'react-native'
import type {Note} from '@/data/types'
import {useTaskCardNow} from '@/i18n/minuteClock'
import {SHEET_MAX_WIDTH} from '@/ui/sheetWidth'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {getNoteAgentAuthor} from '../agentAuthor'
import {noteEditorCopy} from '../copy'
import {NoteParticipantsButton} from '../participants/NoteParticipantsButton'
import type {ShareMember} from '../sharing/shareAccess'
import {TandeoPinIcon} from '../TandeoPinIcon'
import {getHeaderDate, getHeaderLayout} from './headerDate'

interface SheetHeaderProps {
  note: Note
  isDraft: boolean
  canEdit: boolean
  canDelete: boolean
  pinned: boolean
  /** Colour of the note's workspace. */
  color: string
  /** Other users who have access. */
  members: readonly ShareMember[]
  onlineUserIds: ReadonlySet<string>
  onBack: () => void
  onShare: () => void
  onPin: () => void
  onCreate: () => void
  onDelete: () => void
}

export function SheetHeader({
  note,
  isDraft,
  canEdit,
  canDelete,
  pinned,
  color,
  members,
  onlineUserIds,
  onBack,
  onShare,
  onPin,
  onCreate,
  onDelete,
}: SheetHeaderProps) {
  const themed = useThemedStyles(headerStyles)
  const colors = useColors()
  const agent = getNoteAgentAuthor(note)
  const {width} = useWindowDimensions()
  const {isCompact, hasDate, sideWidth} = getHeaderLayout({
    windowWidth: Math.min(width, SHEET_MAX_WIDTH),
    canEdit,
    canDelete,
    memberCount: members.length,
    hasAgent: agent !== null,
  })
  return (
    <View style={styles.header}>
      <View style={{minWidth: sideWidth}}>
        <Pressable
          accessibilityRole="button"
          hitSlop={6}
          onPress={onBack}
          style={({pressed}) => [styles.back, pressed && styles.pressed]}
        >
          <ChevronLeft size={20} color={colors.ink} />
          <Text style={themed.backText}>{noteEditorCopy.back}</Text>
        </Pressable>
      </View>
      {hasDate ? (
        <NoteHeaderDate note={note} isCompact={isCompact} />
      ) : (
        <View style={styles.date} />
      )}
      <View style={[styles.actions, {minWidth: sideWidth}]}>
        {!isDraft && (
          <NoteParticipantsButton
            agent={agent}
            members={members}
            onlineUserIds={onlineUserIds}
            onPress={onShare}
          />
        )}
        {canEdit && (
          <HeaderButton
            label={pinned ? noteEditorCopy.unpin : noteEditorCopy.pin}
            fill={pinned ? colors.cream : undefined}
            onPress={onPin}
          >
            <TandeoPinIcon size={15} color={pinned ? color : colors.ink} />
          </HeaderButton>
        )}
        {isDraft && (
          <HeaderButton label={noteEditorCopy.createNote} onPress={onCreate}>
            <Check size={20} strokeWidth={2.3} color={colors.ink} />
          </HeaderButton>
        )}
        {canDelete && (
          <HeaderButton label={noteEditorCopy.delete} onPress={onDelete}>
            <Trash2 size={18} color={colors.rose} />
          </HeaderButton>
        )}
      </View>
    </View>
  )
}

function NoteHeaderDate({note, isCompact}: {note: Note; isCompact: boolean}) {
  const themed = useThemedStyles(headerStyles)
  const {label, short} = getHeaderDate(note, new Date(useTaskCardNow()))
  return (
    <View accessible aria-label={label} style={styles.date}>
      {isCompact ? (
        <>
          <Text style={themed.shortDate}>{short.day}</Text>
          <Text style={themed.shortDate}>{short.time}</Text>
        </>
      ) : (
        <Text numberOfLines={1} style={themed.dateText}>
          {label}
        </Text>
      )}
    </View>
  )
}

interface HeaderButtonProps {
  label: string
  fill?: string
  onPress: () => void
  children: ReactNode
}

const HeaderButton = ({label, fill, onPress, children}: HeaderButtonProps) => (
  <Pressable
    accessibilityRole="button"
    accessibilityLabel={label}
    hitSlop={2}
    onPress={onPress}
    style={({pressed}) => [styles.button, {backgroundColor: fill}, pressed && styles.pressed]}
  >
    {children}
  </Pressable>
)

const styles = StyleSheet.create({
  header: {
    minHeight: 54,
    paddingTop: 8,
    paddingHorizontal: 16,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'space-between',
  },
  back: {minHeight: 38, flexDirection: 'row', alignItems: 'center', gap: 2, marginLeft: -5},
  date: {flexShrink: 1, alignItems: 'center'},
  actions: {flexDirection: 'row', alignItems: 'center', justifyContent: 'flex-end', gap: 4},
  button: {
    width: 38,
    height: 38,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
  },
  pressed: {opacity: 0.7},
})

const headerStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    backText: {fontSize: 15, fontWeight: '500', color: colors.ink},
    dateText: {fontSize: 13, color: colors.muted},
    shortDate: {
      fontSize: 11,
      lineHeight: 14,
      fontVariant: ['tabular-nums'],
      color: colors.muted,
    },
  })
