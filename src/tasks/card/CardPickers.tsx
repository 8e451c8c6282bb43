import Check from 'lucide-react-native/icons/check'
import {useEffect, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {findRecordWorkspace, workspaceIdOf} from '@/data/model/recordWorkspace'
import type {AiAgent} from '@/data/types'
import {DatePickerPopover} from '@/editors/datePicker/DatePickerPopover'
import {WorkspacesPopover} from '@/editors/pickers/WorkspacesPopover'
import {assignmentCopy} from '@/people/assignmentCopy'
import {TaskAssigneePopover} from '@/people/TaskAssigneePopover'
import {selectedButtonProps} from '@/ui/selectedButtonProps'
import {pickerCard} from '@/ui/pickerCard'
import {Text} from '@/ui/Text'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TASK_CARD_PRIORITY_COLORS, TASK_POPOVER_SIZES, TASK_ROW_PRIORITIES} from '../constants'
import {tasksScreenCopy} from '../copy'
import {getTaskDate} from '../listLogic'
import {getAssigneeAgentId, getAssigneeId, hasCardTime} from './taskCardDetails'
import type {TaskCardOverlayProps} from './taskCardOverlays'
import {CardPopover} from './CardPopover'

export function CardDatePopover({card, anchor, onClose}: TaskCardOverlayProps) {
  const {task, onUpdateTaskDate} = card
  const [now] = useState(() => new Date())
  return (
    <CardPopover
      anchor={anchor}
      fallbackSize={TASK_POPOVER_SIZES.date}
      title={tasksScreenCopy.pickDate}
      closeLabel={tasksScreenCopy.closeDate}
      onClose={onClose}
    >
      <DatePickerPopover
        showTime
        selectedDate={getTaskDate(task) ?? now}
        selectedHasTime={hasCardTime(task)}
        onSelectDate={(date, hasTime) => {
          onUpdateTaskDate(task, date, hasTime)
          onClose()
        }}
        onClose={onClose}
      />
    </CardPopover>
  )
}

export function CardPriorityPopover({card, anchor, onClose}: TaskCardOverlayProps) {
  const {task, onUpdateTaskPriority} = card
  const frame = useThemedStyles(pickerCard)
  const colors = useColors()
  return (
    <CardPopover
      anchor={anchor}
      centered
      fallbackSize={TASK_POPOVER_SIZES.priority}
      title={tasksScreenCopy.priority}
      closeLabel={tasksScreenCopy.closePriority}
      onClose={onClose}
    >
      <View style={frame}>
        {TASK_ROW_PRIORITIES.map(priority => {
          const isChosen = priority === (task.priority ?? 'none')
          const color = priority === 'none' ? colors.faint : TASK_CARD_PRIORITY_COLORS[priority]
          return (
            <Pressable
              key={priority}
              accessibilityRole="button"
              {...selectedButtonProps(isChosen)}
              onPress={() => {
                onUpdateTaskPriority(task, priority)
                onClose()
              }}
              style={({pressed}) => [styles.row, pressed && {backgroundColor: colors.cream}]}
            >
              <View style={[styles.dot, {backgroundColor: color}]} />
              <Text style={[styles.label, {color: colors.ink}]}>
                {tasksScreenCopy.priorities[priority]}
              </Text>
              {isChosen && <Check size={16} color={colors.ink} />}
            </Pressable>
          )
        })}
      </View>
    </CardPopover>
  )
}

export function CardWorkspacePopover({card, anchor, onClose}: TaskCardOverlayProps) {
  const {task, workspaces, onUpdateTaskWorkspace} = card
  return (
    <CardPopover
      anchor={anchor}
      fallbackSize={TASK_POPOVER_SIZES.workspace}
      title={tasksScreenCopy.pickWorkspace}
      closeLabel={tasksScreenCopy.closeWorkspace}
      onClose={onClose}
    >
      <WorkspacesPopover
        workspaces={workspaces}
        selectedWorkspaceId={workspaceIdOf(task)}
        onChooseWorkspace={workspace => {
          onUpdateTaskWorkspace(task, workspace)
          onClose()
        }}
      />
    </CardPopover>
  )
}

export function CardAssigneePopover({card, anchor, onClose}: TaskCardOverlayProps) {
  const {task, workspaces, onUpdateTaskAssignee} = card
  const agents = useDataSelector(data => data.aiAgents)
  const updateTask = useDataSelector(data => data.updateTask)
  const assignTaskAgent = useDataSelector(data => data.assignTaskAgent)
  const currentUserId = useAuth().user?.id
  const project = findRecordWorkspace(task, workspaces)
  const canChoose = agents.length > 0 && onUpdateTaskAssignee !== undefined
  useEffect(() => {
    if (!canChoose) onClose()
  }, [canChoose, onClose])

  async function assign(agent: AiAgent) {
    onClose()
    try {
      const {id, title} = task
      // Agents need a stored record. An occurrence gets one with its first change, so update it
      // first.
      const storedTask = task.isVirtual ? await updateTask({id, title}) : task
      await assignTaskAgent(storedTask.id, agent.id)
    } catch (error) {
      showErrorAlert(assignmentCopy.assignFailed, error)
    }
  }
  return (
    <CardPopover
      anchor={anchor}
      fallbackSize={TASK_POPOVER_SIZES.assignee}
      title={tasksScreenCopy.assign}
      closeLabel={tasksScreenCopy.closeAssignee}
      onClose={onClose}
    >
      <TaskAssigneePopover
        agents={agents}
        members={project?.members ?? []}
        currentUserId={currentUserId}
        selectedAgentId={getAssigneeAgentId(task)}
        selectedAssigneeId={getAssigneeId(task, project)}
        onChooseAssignee={member => {
          onUpdateTaskAssignee?.(task, member)
          onClose()
        }}
        onChooseAgent={agent => void assign(agent)}
      />
    </CardPopover>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 38,
    paddingHorizontal: 10,
    borderRadius: 12,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 10,
  },
  dot: {width: 12, height: 12, borderRadius: 6},
  label: {flex: 1, fontSize: 14},
})
