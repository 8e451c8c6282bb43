/*
 * Renders a pressable card for a workspace inside a row that reveals a delete button when swiped.
 * The workspace and the theme give one tone, which the card hands down to its footer and avatars
 * so that the parts share their colours. Swipe state comes up from the row through `setActive`,
 * and `open` reads it to tell a real tap from the end of a swipe. Deletion can start from the
 * swipe button or from an accessibility action, and both lead to the same `onDelete`.
 */
import {memo, useRef} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import type {Workspace} from '@/data/types'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {normalizeHexColor} from '@/ui/theme/hexColors'
import {useTheme} from '@/ui/theme/ThemeProvider'
import {useRowSwipe} from '@/ui/rows/useRowSwipe'
import {getWorkspaceCardTone, type WorkspaceCardTone} from '../cardTone'
import {workspacesCopy} from '../copy'
import {getMemberInitials, getUpdatedLabel, getWorkspaceProgress} from './cardFacts'
import {WorkspaceDeleteSwipeableRow} from './WorkspaceDeleteSwipeableRow'

interface WorkspaceCardProps {
  workspace: Workspace
  onOpen: (workspace: Workspace) => void
  onDelete: (workspace: Workspace) => void
}

/** Ignores presses for this long after a swipe, which may end with a press event. */
const SWIPE_TAP_GUARD_MS = 160

/** A workspace in the list, in its own colours. */
export const WorkspaceCard = memo(function WorkspaceCard({
  workspace,
  onOpen,
  onDelete,
}: WorkspaceCardProps) {
  const {colors, mode} = useTheme()
  const tone = getWorkspaceCardTone(workspace, colors, mode === 'dark')
  const swipe = useRowSwipe(workspace.id)
  // Starts at -Infinity so that a press before the first swipe passes the guard: the elapsed time
  // is then Infinity. A ref is enough, because a new time doesn't need a render.
  const swipedAt = useRef(-Infinity)
  const setActive = (isActive: boolean) => {
    // Times only the end of a swipe. While one is running, `swipe.isActive` already blocks
    // presses.
    if (!isActive) swipedAt.current = performance.now()
    swipe.setActive(isActive)
  }
  const open = () => {
    // If a swipe stops at 1000 ms, a press at 1100 ms is dropped (100 < 160), and one at 1160 ms
    // opens the workspace.
    if (swipe.isActive || performance.now() - swipedAt.current < SWIPE_TAP_GUARD_MS) return
    onOpen(workspace)
  }
  // A changed `resetKey` makes React mount a new row, which drops the state held inside the old
  // one. The accessibility action offers deletion to people who can't swipe.
  return (
    <WorkspaceDeleteSwipeableRow
      key={swipe.resetKey}
      title={workspace.name}
      onDelete={() => onDelete(workspace)}
      onSwipeActiveChange={setActive}
    >
      <Pressable
        accessibilityRole="button"
        accessibilityActions={[{name: 'delete', label: workspacesCopy.card.delete}]}
        onAccessibilityAction={() => onDelete(workspace)}
        onPress={open}
        style={({pressed}) => [
          styles.card,
          {backgroundColor: tone.background, borderColor: normalizeHexColor(tone.border)},
          pressed && styles.pressed,
        ]}
      >
        <TruncatedText numberOfLines={1} style={[styles.name, {color: tone.text}]}>
          {workspace.name}
        </TruncatedText>
        {/* Without a goal, a non-breaking space keeps the card's height; browsers give an ordinary space no
            height. */}
        <TruncatedText numberOfLines={1} style={[styles.goal, {color: tone.muted}]}>
          {workspace.goal?.trim() || '\u00a0'}
        </TruncatedText>
        <Footer workspace={workspace} tone={tone} />
      </Pressable>
    </WorkspaceDeleteSwipeableRow>
  )
})

interface TonedProps {
  workspace: Workspace
  tone: WorkspaceCardTone
}

function Footer({workspace, tone}: TonedProps) {
  const updated = getUpdatedLabel(workspace)
  const progress = getWorkspaceProgress(workspace)
  // An empty footer would still draw its divider and take up its minimum height. Progress is
  // compared with null because 0 is a real value and gets a tag.
  if (!updated && progress === null && !workspace.members?.length) return null
  // The label's element stays even when `updated` is null: its `flex: 1` fills the free space and
  // keeps the tag and avatars on the right.
  return (
    <View style={[styles.footer, {borderTopColor: tone.divider}]}>
      <Text numberOfLines={1} style={[styles.updated, {color: tone.muted}]}>
        {updated}
      </Text>
      {progress !== null && (
        <View style={[styles.tag, {backgroundColor: tone.tagBackground}]}>
          <Text style={[styles.tagText, {color: tone.tagText}]}>
            {workspacesCopy.card.progressDone(progress)}
          </Text>
        </View>
      )}
      <WorkspaceMembersPreview workspace={workspace} tone={tone} />
    </View>
  )
}

const SHOWN_MEMBERS = 2

/**
 * Shows the first members as initials and counts the rest in one extra circle: five members give
 * two initials and "+3", while two members give no counter.
 */
function WorkspaceMembersPreview({workspace, tone}: TonedProps) {
  const {selectedInk} = useTheme().colors
  const members = workspace.members ?? []
  const avatars = members
    .slice(0, SHOWN_MEMBERS)
    .map(member => ({key: member.userId, text: getMemberInitials(member)}))
  const others = members.length - avatars.length
  // Pushing is fine here, because `slice` and `map` made a new array and the workspace's own
  // members stay untouched.
  if (others > 0) avatars.push({key: 'others', text: `+${others}`})
  // The border has the card's background colour, so overlapping circles look separated. The first
  // one isn't shifted, which keeps the group's left edge in place.
  return (
    <View style={styles.members}>
      {avatars.map(({key, text}, index) => (
        <View
          key={key}
          style={[
            styles.avatar,
            index > 0 && styles.overlapping,
            {backgroundColor: tone.avatarBackground, borderColor: tone.background},
          ]}
        >
          <Text maxFontSizeMultiplier={1} style={[styles.initials, {color: selectedInk}]}>
            {text}
          </Text>
        </View>
      ))}
    </View>
  )
}

/**
 * Each avatar after the first adds 20 to the width (26 - 6), so three of them take 66.
 */
const styles = StyleSheet.create({
  card: {
    minHeight: 116,
    paddingHorizontal: 16,
    paddingTop: 15,
    paddingBottom: 11,
    borderRadius: 18,
    borderWidth: 1,
  },
  pressed: {opacity: 0.82},
  name: {fontSize: 18, lineHeight: 24, fontWeight: '600'},
  goal: {marginTop: 2, fontSize: 14, lineHeight: 19},
  footer: {
    minHeight: 37,
    marginTop: 11,
    paddingTop: 10,
    borderTopWidth: StyleSheet.hairlineWidth,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
  },
  updated: {flex: 1, minWidth: 0, fontSize: 12},
  tag: {paddingHorizontal: 9, paddingVertical: 4, borderRadius: 999},
  tagText: {fontSize: 11, fontWeight: '600'},
  members: {flexDirection: 'row'},
  avatar: {
    width: 26,
    height: 26,
    borderRadius: 13,
    borderWidth: 1.5,
    alignItems: 'center',
    justifyContent: 'center',
  },
  overlapping: {marginLeft: -6},
  initials: {fontSize: 10, fontWeight: '700'},
})
