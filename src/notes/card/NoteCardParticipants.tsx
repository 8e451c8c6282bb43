/*
 * Draws a small badge with one avatar and a count for the people on a note card. An agent takes
 * precedence over collaborators; otherwise the first collaborator is shown, and a note with
 * neither gets no badge. Screen readers get the whole badge as one labelled image.
 */
import {StyleSheet, View} from 'react-native'
import type {NoteCollaborator} from '@/data/types'
import type {NoteAgentAuthor} from '@/note-editor/agentAuthor'
import {AgentAvatar} from '@/people/AgentAvatar'
import {TaskAssigneeAvatar} from '@/people/TaskAssigneeAvatar'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {notesScreenCopy} from '../copy'

interface NoteCardParticipantsProps {
  agent: NoteAgentAuthor | null
  /** Without the current user. */
  collaborators: readonly NoteCollaborator[]
}

/** Shows the note's agent or first collaborator, and how many others there are. */
export function NoteCardParticipants({agent, collaborators}: NoteCardParticipantsProps) {
  const themed = useThemedStyles(participantStyles)
  const [first] = collaborators
  if (!agent && !first) return null
  const {writtenByAgent, participant, noteParticipants, noteParticipantsHint} = notesScreenCopy
  // The agent counts as one participant: an agent and two collaborators give 3, shown as the
  // agent's avatar and "+2". A single participant gets no number.
  const count = collaborators.length + Number(agent !== null)
  // A collaborator's own fields come first and the nested user record fills in those that are null
  // or undefined.
  const person = {
    name: first?.name ?? first?.user?.name,
    email: first?.email ?? first?.user?.email,
    avatarUrl: first?.avatarUrl ?? first?.user?.avatarUrl,
  }
  // Here || is used so that an empty name is skipped as well. A collaborator without a name is
  // called by email, and without either by the general word for a participant.
  const name = agent ? agent.name || writtenByAgent : person.name || person.email || participant
  // The key remounts the avatar when the person or the picture changes, so it starts afresh in a
  // reused card.
  return (
    <View
      accessible
      // Browsers ignore the label of a view without a role.
      accessibilityRole="image"
      aria-label={noteParticipants(count, name)}
      accessibilityHint={noteParticipantsHint}
      testID="note-card-participants"
      style={styles.badge}
    >
      <View
        testID={agent ? 'note-card-agent-avatar' : 'note-card-participant-avatar'}
        style={themed.circle}
      >
        {agent ? (
          <AgentAvatar agent={agent} size={28} />
        ) : (
          <TaskAssigneeAvatar
            key={`${first?.userId} ${person.avatarUrl}`}
            user={person}
            fallback={participant}
            size={28}
          />
        )}
      </View>
      {count > 1 && (
        <View testID="note-card-participants-overflow" style={themed.more}>
          <Text style={themed.moreText}>+{count - 1}</Text>
        </View>
      )}
    </View>
  )
}

/**
 * The badge sticks out over the top right corner of its parent and takes no touches, so a press
 * there goes to what lies beneath.
 */
const styles = StyleSheet.create({
  badge: {
    position: 'absolute',
    top: -13,
    right: -6,
    zIndex: 2,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
    pointerEvents: 'none',
  },
})

const participantStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    circle: {
      width: 30,
      height: 30,
      borderRadius: 15,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.surface,
      alignItems: 'center',
      justifyContent: 'center',
    },
    more: {
      minWidth: 30,
      height: 26,
      paddingHorizontal: 6,
      borderRadius: 13,
      borderWidth: 1,
      borderColor: colors.border,
      backgroundColor: colors.cream,
      alignItems: 'center',
      justifyContent: 'center',
    },
    moreText: {
      fontSize: 11,
      fontWeight: '600',
      fontVariant: ['tabular-nums'],
      color: colors.ink,
    },
  })
