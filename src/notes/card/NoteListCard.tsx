/*
 * Renders a note as a swipeable row whose body opens the note, with a project picker mounted
 * beside the row on demand. `NoteListCard` holds the swipe and picker state and turns the
 * `readOnly` and `deleteOnly` flags into callbacks, where a missing callback disables its control.
 * `CardContent` derives the visible texts and the spoken label from the note and offers the action
 * list to screen readers. The swipe button, the chip and a screen reader action are three routes
 * to the project picker, and they meet in `picker.open`.
 */
import {type ComponentRef, memo, useRef} from 'react'
import {Pressable, StyleSheet, View, type ViewProps} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {isAudioNote} from '@/data/model/audioMetadata'
import type {Note, Workspace} from '@/data/types'
import {formatTime} from '@/i18n/dates'
import {getNoteAgentAuthor} from '@/note-editor/agentAuthor'
import {noteEditorCopy} from '@/note-editor/copy'
import {noteCardParticipants} from '@/note-editor/participants/participants'
import {TandeoPinIcon} from '@/note-editor/TandeoPinIcon'
import {SyncStatusBadge} from '@/tasks/SyncStatusBadge'
import {useRowFocus} from '@/ui/rows/rowFocus'
import {useIsWideScreen} from '@/ui/rows/useIsWideScreen'
import {useRowSwipe} from '@/ui/rows/useRowSwipe'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useProjectColors} from '@/ui/theme/projectColors'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLargeText} from '@/ui/useLargeText'
import {notesScreenCopy} from '../copy'
import {getDisplayNoteTitle, getFeedNoteDate, resolveFeedWorkspace} from '../noteDisplay'
import {getChipColors, getParticipantsInset, formatRecordingDetails} from './cardFacts'
import {NoteCardParticipants} from './NoteCardParticipants'
import {NoteSwipeableRow} from './NoteSwipeableRow'
import {type PickerOpener, useWorkspacePicker, WorkspacePicker} from './WorkspacePicker'

/**
 * The component is memoized with a shallow comparison, so `workspaces` and the callbacks should
 * keep their identity between renders of the list, or its cards render again with it.
 */
export interface NoteListCardProps {
  note: Note
  /** Used to find the note's project, and as options for moving it. */
  workspaces: readonly Workspace[]
  /** The only action is deleting. */
  deleteOnly?: boolean
  /** Disables all actions, except deleting if `deleteOnly` is also set. */
  readOnly?: boolean
  onOpenNote: (note: Note) => void
  /**
   * Called for both pinning and unpinning. The note is passed as rendered, so `note.pinned` still
   * holds the value from before the press.
   */
  onPinNote: (note: Note) => void
  /** Called without a confirmation. */
  onDeleteNote: (note: Note) => void
  /** If it rejects, the card shows an alert. */
  onMoveNoteToWorkspace: (note: Note, workspace: Workspace | null) => Promise<unknown>
}

/** A note in a list. It changes no data itself: the callbacks do. */
export const NoteListCard = memo(function NoteListCard(props: NoteListCardProps) {
  const {note, workspaces, deleteOnly = false, readOnly = false} = props
  // Opening, pinning and moving need both flags off. With `readOnly` alone nothing is left to do,
  // while `deleteOnly` keeps deletion whether or not `readOnly` is set.
  const isEditable = !readOnly && !deleteOnly
  const swipe = useRowSwipe(note.id)
  const workspaceAction = useRef<ComponentRef<typeof View>>(null)
  const picker = useWorkspacePicker(note)

  const pin = () => props.onPinNote(note)
  const remove = () => props.onDeleteNote(note)
  // Reads the ref at the press and not during rendering, because the swipe row mounts this button
  // only while its actions are uncovered.
  const pickFromAction = () => picker.open(workspaceAction.current)
  const actions: CardAction[] = []
  if (isEditable) {
    // A screen reader can run the first action while the swipe button is not mounted, so the
    // picker is opened with null instead of a control to sit next to.
    actions.push(
      {label: notesScreenCopy.workspace, run: () => picker.open(null)},
      {label: note.pinned ? noteEditorCopy.unpin : noteEditorCopy.pin, run: pin},
    )
  }
  // Gives three actions for an editable card, one for a delete-only card and an empty list for a
  // card that is just read-only.
  if (isEditable || deleteOnly) actions.push({label: notesScreenCopy.delete, run: remove})
  // A new `resetKey` remounts the swipe row and drops its internal state. The picker is a sibling
  // of the row, so it survives that. While the swipe is active `onOpen` is undefined, so a tap on
  // the shifted card does not open the note. The `isEditable` check also removes an open picker if
  // the card becomes read-only meanwhile.
  return (
    <>
      <NoteSwipeableRow
        key={swipe.resetKey}
        title={getDisplayNoteTitle(note)}
        deleteOnly={deleteOnly}
        disabled={readOnly && !deleteOnly}
        pinned={note.pinned === true}
        onDeleteNote={remove}
        onPinNote={pin}
        onWorkspaceNote={pickFromAction}
        onSwipeActiveChange={swipe.setActive}
        workspaceActionRef={workspaceAction}
      >
        <CardContent
          note={note}
          workspaces={workspaces}
          actions={actions}
          onOpen={isEditable && !swipe.isActive ? () => props.onOpenNote(note) : undefined}
          onPickWorkspace={isEditable ? picker.open : undefined}
        />
      </NoteSwipeableRow>
      {picker.isOpen && isEditable && (
        <WorkspacePicker
          anchor={picker.anchor}
          note={note}
          workspaces={workspaces}
          onMove={props.onMoveNoteToWorkspace}
          onClose={picker.close}
        />
      )}
    </>
  )
})

interface CardAction {
  /**
   * Also serves as the action's identifier for screen readers, so labels must be unique within a
   * card.
   */
  label: string
  run: () => void
}

interface CardContentProps {
  note: Note
  workspaces: readonly Workspace[]
  /** The swipe actions, also offered to screen readers. */
  actions: readonly CardAction[]
  /**
   * Left out when the note can't be opened, which disables the card's body.
   */
  onOpen?: () => void
  onPickWorkspace?: (chip: PickerOpener) => void
}

function CardContent({note, workspaces, actions, onOpen, onPickWorkspace}: CardContentProps) {
  const themed = useThemedStyles(cardStyles)
  const {amber} = useColors()
  // The selector depends on the `note-card-body-` prefix of the pressable's `testID` below, so the
  // two must change together.
  const card = useRowFocus(note.id, '[data-testid^="note-card-body-"]')
  const currentUserId = useAuth().user?.id
  const openSyncConflict = useDataSelector(data => data.openSyncConflict)
  const isLarge = useLargeText()

  const title = getDisplayNoteTitle(note)
  const workspace = resolveFeedWorkspace(note, workspaces)
  const collaborators = noteCardParticipants(note, currentUserId)
  const isRecording = isAudioNote(note)
  // Time and details stay empty for other notes, which drops them from the spoken label and hides
  // the details line.
  const time = isRecording ? formatTime(getFeedNoteDate(note)) : ''
  const facts = isRecording ? formatRecordingDetails(note) : ''
  // An unpinned recording "Call" at 14:05 with the details "3 people · 2:05" is read as "Call,
  // 14:05, 3 people · 2:05". An unpinned text note is read by its title alone.
  const spoken = [title, note.pinned && notesScreenCopy.pinned, time, facts].filter(Boolean)
  // Extra room is reserved just for a recording without a project chip: with two collaborators the
  // body gets 68 of right padding, with none it gets 0.
  const inset = isRecording && !workspace ? getParticipantsInset(collaborators.length) : 0
  const reachable: ViewProps = {
    accessibilityActions: actions.map(({label}) => ({name: label, label})),
    // The event carries the name registered above, which is the label. A name that matches no
    // current action is ignored.
    onAccessibilityAction: ({nativeEvent}) =>
      actions.find(({label}) => label === nativeEvent.actionName)?.run(),
  }
  // Before the title, because the participants' avatars are at the other end.
  const syncMark = (
    <SyncStatusBadge
      compact
      sync={note.sync}
      onPress={() => openSyncConflict('note', note.id)}
      style={isLarge ? styles.largeBadge : styles.badge}
    />
  )
  // The sync badge is a sibling of the pressable body, so pressing it opens the conflict and not
  // the note. It comes before the body normally and after it with large text, where the body's
  // 100% basis moves what follows to the next line.
  return (
    <View
      ref={card}
      testID={`note-card-${note.id}`}
      style={[themed.card, isLarge && styles.largeCard]}
    >
      {!isLarge && syncMark}
      <Pressable
        testID={`note-card-body-${note.id}`}
        accessibilityRole="button"
        // The label replaces the texts inside for screen readers.
        accessibilityLabel={`${notesScreenCopy.openNote}: ${spoken.join(', ')}`}
        {...reachable}
        disabled={!onOpen}
        onPress={onOpen}
        style={[styles.body, isLarge && styles.largeBody, {paddingRight: inset}]}
      >
        {isRecording && (
          <>
            <Text numberOfLines={1} style={themed.time}>
              {time}
            </Text>
            <View style={themed.divider} />
          </>
        )}
        <View style={styles.words}>
          <View style={styles.titleLine}>
            {note.pinned === true && (
              // Wrapped in a view, because browsers would shrink a bare icon next to a long title.
              <View>
                <TandeoPinIcon size={11} color={amber} />
              </View>
            )}
            <TruncatedText
              testID={`note-card-title-${note.id}`}
              numberOfLines={1}
              style={themed.title}
            >
              {title}
            </TruncatedText>
          </View>
          {facts !== '' && (
            <TruncatedText numberOfLines={1} style={themed.facts}>
              {facts}
            </TruncatedText>
          )}
        </View>
      </Pressable>
      {isLarge && syncMark}
      {workspace && (
        <WorkspaceChip noteId={note.id} workspace={workspace} onPress={onPickWorkspace} />
      )}
      <NoteCardParticipants agent={getNoteAgentAuthor(note)} collaborators={collaborators} />
    </View>
  )
}

interface WorkspaceChipProps {
  noteId: string
  workspace: Workspace
  /**
   * Receives the chip itself as the picker's anchor. Without this callback the chip still shows
   * the project but can't be pressed.
   */
  onPress?: (chip: PickerOpener) => void
}

function WorkspaceChip({noteId, workspace, onPress}: WorkspaceChipProps) {
  const chip = useRef<ComponentRef<typeof View>>(null)
  // The text color is used for the dot too, so the two can't drift apart.
  const {text, background} = getChipColors(useProjectColors(workspace), useColors())
  const isLarge = useLargeText()
  const isRoomy = useIsWideScreen()
  // The chip is at least 24 high, and a `hitSlop` of 8 on both sides makes about 40 touchable.
  // Later styles win, so the maximum width is 112, then 45% on wide screens, then 90% with large
  // text.
  return (
    <Pressable
      ref={chip}
      testID={`note-workspace-chip-${noteId}`}
      accessibilityRole="button"
      accessibilityLabel={`${notesScreenCopy.pickWorkspace}: ${workspace.name}`}
      disabled={!onPress}
      hitSlop={8}
      onPress={() => onPress?.(chip.current)}
      style={[
        styles.chip,
        isRoomy && styles.roomyChip,
        isLarge && styles.largeChip,
        {backgroundColor: background},
      ]}
    >
      <View style={[styles.dot, {backgroundColor: text}]} />
      <TruncatedText numberOfLines={1} style={[styles.chipText, {color: text}]}>
        {workspace.name}
      </TruncatedText>
    </Pressable>
  )
}

/**
 * The badge's right margin of -14 offsets the body's left padding of 14, so the card's gap of 8 is
 * what remains between the badge and the text. The body's radius of 17 is the card's 18 less its
 * border of 1. `minWidth: 0` lets the body and the words shrink below their content's width, which
 * truncation needs.
 */
const styles = StyleSheet.create({
  body: {
    flex: 1,
    minWidth: 0,
    alignSelf: 'stretch',
    paddingVertical: 10,
    paddingLeft: 14,
    borderRadius: 17,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  // With large fonts, the badge and the project wrap below the title.
  largeCard: {flexWrap: 'wrap', rowGap: 0},
  largeBody: {flexBasis: '100%'},
  largeChip: {maxWidth: '90%', marginLeft: 14, marginBottom: 10, paddingVertical: 4},
  badge: {alignSelf: 'center', marginLeft: 10, marginRight: -14},
  largeBadge: {marginLeft: 14, marginBottom: 10, alignSelf: 'center'},
  words: {flex: 1, minWidth: 0, gap: 3},
  titleLine: {flexDirection: 'row', alignItems: 'center', gap: 6},
  chip: {
    minHeight: 24,
    maxWidth: 112,
    paddingHorizontal: 8,
    borderRadius: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 5,
  },
  roomyChip: {maxWidth: '45%'},
  dot: {width: 4, height: 4, borderRadius: 2},
  chipText: {flexShrink: 1, fontSize: 11, fontWeight: '500'},
})

/**
 * Holds the styles that depend on the palette; the fixed ones are in `styles`. Tabular digits and
 * a minimum width of 50 line the times up across rows, and as the time doesn't shrink, a long
 * title gives way instead.
 */
const cardStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {
      minHeight: 56,
      paddingRight: 12,
      borderRadius: 18,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      flexDirection: 'row',
      alignItems: 'center',
      gap: 8,
    },
    // Times like "11:58 PM" may take more.
    time: {
      minWidth: 50,
      flexShrink: 0,
      fontSize: 13,
      fontWeight: '500',
      fontVariant: ['tabular-nums'],
      textAlign: 'center',
      color: colors.muted,
    },
    divider: {width: StyleSheet.hairlineWidth, height: 30, backgroundColor: colors.border},
    title: {flexShrink: 1, fontSize: 14, lineHeight: 18, fontWeight: '500', color: colors.ink},
    facts: {fontSize: 12, lineHeight: 15, color: colors.muted},
  })
