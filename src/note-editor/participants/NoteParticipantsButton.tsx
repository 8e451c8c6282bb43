/*
 * Renders one button that shows either a share icon, when there is neither an agent nor a member,
 * or a row of overlapping avatars with a counter for the members that don't fit. The agent comes
 * first and takes one of the avatar places. Members who have the note open get a coloured ring,
 * and their names are also announced, because the button's label doesn't mention them.
 */
import Share2 from 'lucide-react-native/icons/share-2'
import {type ReactNode, useEffect} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {AgentAvatar} from '@/people/AgentAvatar'
import {TaskAssigneeAvatar} from '@/people/TaskAssigneeAvatar'
import {announce} from '@/platform/announce'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import type {NoteAgentAuthor} from '../agentAuthor'
import {noteEditorCopy} from '../copy'
import type {ShareMember} from '../sharing/shareAccess'

interface NoteParticipantsButtonProps {
  agent: NoteAgentAuthor | null
  members: readonly ShareMember[]
  /** Users who have the note open now. */
  onlineUserIds?: ReadonlySet<string>
  onPress: () => void
}

/**
 * Number of avatars before the counter, including the agent's.
 */
const SHOWN = 2

/** Shows the note's participants. Pressing it opens the sharing sheet. */
export function NoteParticipantsButton({
  agent,
  members,
  onlineUserIds,
  onPress,
}: NoteParticipantsButtonProps) {
  const colors = useColors()
  // The order of `members` decides who is visible. With three members and no agent, two are shown
  // and the counter says +1. With an agent, one member is shown and the counter says +2.
  const shown = members.slice(0, agent ? SHOWN - 1 : SHOWN)
  // Counts members only, since the agent's avatar is never hidden.
  const hiddenCount = members.length - shown.length
  const isAlone = !agent && members.length === 0
  const {writtenByAgentNamed, noteParticipants, noteParticipantsHint, shareNote} = noteEditorCopy
  // With an agent, the label names the agent and leaves out the number of members.
  const label = agent ? writtenByAgentNamed(agent.name) : noteParticipants(members.length)
  // The ring around an avatar is only visible.
  const onlineNames = members
    .filter(({userId}) => onlineUserIds?.has(userId))
    .map(({name}) => name)
    .join(', ')
  // The effect depends on the joined string, so a rerender with a new set but the same names
  // announces nothing. When one of several online members leaves, the remaining names are
  // announced again; when the last one leaves, nothing is. Members behind the counter are
  // included, because the names come from the full list.
  useEffect(() => {
    if (onlineNames) announce(noteEditorCopy.openNow(onlineNames))
  }, [onlineNames])
  return (
    <Pressable
      testID="note-sharing-button"
      accessibilityRole="button"
      accessibilityLabel={isAlone ? shareNote : label}
      accessibilityHint={isAlone ? undefined : noteParticipantsHint}
      onPress={onPress}
      style={({pressed}) => [
        styles.button,
        !isAlone && styles.withPeople,
        pressed && styles.pressed,
      ]}
    >
      {isAlone ? (
        <Share2 size={17} strokeWidth={2.1} color={colors.ink} />
      ) : (
        <View style={styles.people}>
          {agent && (
            <Ring testID="note-agent-avatar">
              <AgentAvatar agent={agent} size={26} />
            </Ring>
          )}
          {shown.map(({userId, name, email, avatarUrl}, index) => (
            <Ring
              key={userId}
              testID="note-participant-avatar"
              isOnline={onlineUserIds?.has(userId)}
              overlaps={index > 0 || agent !== null}
            >
              <TaskAssigneeAvatar
                user={{name, email: email ?? undefined, avatarUrl}}
                fallback={userId}
                size={26}
              />
            </Ring>
          ))}
          {hiddenCount > 0 && (
            <View
              testID="note-participants-overflow"
              style={[styles.more, {backgroundColor: colors.cream}]}
            >
              <Text style={[styles.moreText, {color: colors.ink}]}>+{hiddenCount}</Text>
            </View>
          )}
        </View>
      )}
    </Pressable>
  )
}

interface RingProps {
  testID: string
  isOnline?: boolean
  overlaps?: boolean
  children: ReactNode
}

/**
 * Frame around one avatar. Being online changes only the border colour, so the row doesn't shift
 * when somebody opens or closes the note.
 */
const Ring = ({testID, isOnline = false, overlaps = false, children}: RingProps) => (
  <View
    testID={testID}
    style={[styles.ring, isOnline && styles.online, overlaps && styles.overlapping]}
  >
    {children}
  </View>
)

/**
 * A ring is 30 wide with a border of 2 on each side, which leaves exactly the 26 that the avatars
 * use as their size. Change these together. An overlapping ring moves 6 to the left, so it widens
 * the row by 24.
 */
const styles = StyleSheet.create({
  button: {
    minWidth: 38,
    height: 38,
    borderRadius: 19,
    alignItems: 'center',
    justifyContent: 'center',
  },
  withPeople: {paddingHorizontal: 2},
  pressed: {opacity: 0.72},
  people: {flexDirection: 'row', alignItems: 'center', pointerEvents: 'none'},
  // Light in the dark theme as well, like the avatars.
  ring: {
    width: 30,
    height: 30,
    borderRadius: 15,
    borderWidth: 2,
    borderColor: '#FFFEFB',
    backgroundColor: '#FFFEFB',
    alignItems: 'center',
    justifyContent: 'center',
    overflow: 'hidden',
  },
  online: {borderColor: '#f97316'},
  overlapping: {marginLeft: -6},
  more: {
    minWidth: 30,
    height: 30,
    marginLeft: -6,
    paddingHorizontal: 6,
    borderRadius: 15,
    borderWidth: 2,
    borderColor: '#FFFEFB',
    alignItems: 'center',
    justifyContent: 'center',
  },
  moreText: {fontSize: 10, fontWeight: '700'},
})
