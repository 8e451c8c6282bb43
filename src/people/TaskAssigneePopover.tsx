import {StyleSheet, View} from 'react-native'
import type {AiAgent, WorkspaceMember} from '@/data/types'
import {useTranslation} from '@/i18n/i18n'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {AgentAssigneeAvatar} from './AgentAvatar'
import {assignmentCopy} from './assignmentCopy'
import {PeopleList, PersonRow} from './PersonRow'
import {getPersonName, getRoleLabel, getTaskAssigneePeopleMembers} from './taskAssignee'
import {TaskAssigneeAddIcon, TaskAssigneeAvatar} from './TaskAssigneeAvatar'

interface TaskAssigneePopoverProps {
  members: readonly WorkspaceMember[]
  agents?: readonly AiAgent[]
  currentUserId?: string | null
  selectedAssigneeId?: string | null
  selectedAgentId?: string | null
  /** Called with null to unassign the task. */
  onChooseAssignee: (member: WorkspaceMember | null) => void
  onChooseAgent?: (agent: AiAgent) => void
}

/** Lets the user assign a task to a person or an agent, or unassign it. */
export function TaskAssigneePopover({
  members,
  agents = [],
  currentUserId,
  selectedAssigneeId,
  selectedAgentId,
  onChooseAssignee,
  onChooseAgent,
}: TaskAssigneePopoverProps) {
  const themed = useThemedStyles(popoverStyles)
  const {t} = useTranslation()
  const people = getTaskAssigneePeopleMembers(members, currentUserId)
  return (
    <View style={themed.card}>
      <Text accessibilityRole="header" style={themed.title}>
        {t('assignee.title')}
      </Text>
      <PeopleList>
        <PersonRow
          picture={
            <View style={themed.unassignedIcon}>
              <TaskAssigneeAddIcon
                members={members}
                agents={agents}
                currentUserId={currentUserId}
                size={15}
                testID="task-assignee-popover-unassigned-icon"
              />
            </View>
          }
          title={t('assignee.unassigned')}
          label={t('assignee.unassigned')}
          selected={!selectedAssigneeId && !selectedAgentId}
          onPress={() => onChooseAssignee(null)}
        />
        {agents.length > 0 && <Text style={themed.group}>{assignmentCopy.agentGroup}</Text>}
        {agents.map(agent => (
          <PersonRow
            key={agent.id}
            picture={<AgentAssigneeAvatar agent={agent} size={30} />}
            title={agent.name}
            subtitle={agent.description}
            label={assignmentCopy.assignAgent(agent.name)}
            selected={agent.id === selectedAgentId}
            onPress={() => onChooseAgent?.(agent)}
          />
        ))}
        {people.length > 0 && <Text style={themed.group}>{assignmentCopy.peopleGroup}</Text>}
        {people.map(member => {
          const {userId, user, role} = member
          const memberName = getPersonName(user, userId)
          const name = userId === currentUserId ? t('assignee.you', {name: memberName}) : memberName
          return (
            <PersonRow
              key={userId}
              picture={<TaskAssigneeAvatar user={user} fallback={userId} size={30} />}
              title={name}
              subtitle={getRoleLabel(role)}
              label={t('assignee.assignTo', {name})}
              selected={userId === selectedAssigneeId}
              onPress={() => onChooseAssignee(member)}
            />
          )
        })}
      </PeopleList>
    </View>
  )
}

const popoverStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    card: {...pickerCard(colors), maxWidth: '100%', maxHeight: 320, overflow: 'hidden'},
    title: {
      paddingHorizontal: 8,
      paddingTop: 4,
      paddingBottom: 8,
      fontSize: 11,
      fontWeight: '600',
      textTransform: 'uppercase',
      color: colors.muted,
    },
    group: {
      paddingHorizontal: 8,
      paddingTop: 10,
      paddingBottom: 4,
      fontSize: 10,
      fontWeight: '600',
      textTransform: 'uppercase',
      color: colors.faint,
    },
    unassignedIcon: {
      width: 30,
      height: 30,
      borderRadius: 15,
      borderWidth: 1,
      borderColor: colors.border,
      alignItems: 'center',
      justifyContent: 'center',
    },
  })
