/*
 * Chooses the label and picture of a task's assignee: an agent first, then a person, otherwise an
 * icon for assigning someone. The result goes either into a button that opens the assignee popover
 * or into a plain view with the same label for screen readers.
 */
import {View} from 'react-native'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Workspace} from '@/data/types'
import {AgentAssigneeAvatar} from '@/people/AgentAvatar'
import {assignmentCopy} from '@/people/assignmentCopy'
import {TaskAssigneeAddIcon, TaskAssigneeAvatar} from '@/people/TaskAssigneeAvatar'
import {tasksScreenCopy} from '../copy'
import {PickerButton} from './CardAside'
import {getAssignee, getAssigneeAgentId, getAssigneeId} from './taskCardDetails'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardAssigneePopover} from './lazyCardOverlays'
import {useAssigneeAgent} from './useAssigneeAgent'

interface AssigneeBadgeProps {
  card: TaskListCardProps
  project: Workspace | null
  isButton: boolean
}

/** Shows the assignee in the card's corner. Rendered only for accounts with agents. */
export function AssigneeBadge({card, project, isButton}: AssigneeBadgeProps) {
  const {task} = card
  const styles = useCardStyles()
  const currentUserId = useAuth().user?.id
  const agents = useDataSelector(data => data.aiAgents)
  const agentId = getAssigneeAgentId(task)
  const agent = useAssigneeAgent(task)

  // Without a project there are no members to search, so `person` may be missing even though
  // `assigneeId` is known.
  const members = project?.members ?? []
  const assigneeId = getAssigneeId(task, project)
  const person = getAssignee(task, members)
  const {assigneeWith, member, assign} = tasksScreenCopy
  // These are the values for an unassigned task. The branches below replace both together.
  let label = assign
  let picture = (
    <TaskAssigneeAddIcon
      size={15}
      agents={agents}
      members={members}
      currentUserId={currentUserId}
    />
  )
  // Tests the id and not the agent record, so a task whose agent isn't found still shows as
  // assigned to an agent, with a general name and an avatar made from the id alone.
  if (agentId !== null) {
    label = assigneeWith(agent?.name || assignmentCopy.agentGroup)
    picture = <AgentAssigneeAvatar agent={agent ?? {id: agentId}} size={28} />
  } else if (assigneeId !== null) {
    // Falls back from name to email to a general word. `||` also skips empty strings, which `??`
    // would keep.
    label = assigneeWith(person?.name || person?.email || member)
    // The key remounts the avatar when the assignee changes, so no state of the previous one
    // carries over.
    picture = <TaskAssigneeAvatar key={assigneeId} user={person} fallback={assigneeId} size={28} />
  }
  return isButton ? (
    <PickerButton card={card} layer={CardAssigneePopover} label={label} style={styles.badge}>
      {picture}
    </PickerButton>
  ) : (
    <View accessible aria-label={label} style={styles.badge}>
      {picture}
    </View>
  )
}
