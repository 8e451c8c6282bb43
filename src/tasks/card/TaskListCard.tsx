import {memo, use} from 'react'
import {View} from 'react-native'
import {HelpExecutionFooter} from '@/agents/runs/RunProgressFooter'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {findRecordWorkspace} from '@/data/model/recordWorkspace'
import {useTaskCardNow} from '@/i18n/minuteClock'
import type {AnchorRect} from '@/ui/measureAnchor'
import {labeledGroupProps} from '@/ui/labeledGroupProps'
import {useRowFocus} from '@/ui/rows/rowFocus'
import {useRowSwipe} from '@/ui/rows/useRowSwipe'
import {useLargeText} from '@/ui/useLargeText'
import {useTaskCompletionAnimation} from '@/ui/useTaskCompletionAnimation'
import {tasksScreenCopy} from '../copy'
import {isTaskCompleted} from '../listLogic'
import {TaskSwipeableRow} from '../TaskSwipeableRow'
import {AgentRunStrip} from './AgentRunStrip'
import {AssigneeBadge} from './AssigneeBadge'
import {CardAside} from './CardAside'
import {CardCheckbox, SuggestionCheckbox} from './CardCheckbox'
import {getCardMeta, getCardRunId, isAssigneeShown} from './taskCardDetails'
import {TaskCardOverlayContext, type TaskCardOverlayProps} from './taskCardOverlays'
import type {TaskListCardProps} from './cardProps'
import {useCardStyles} from './cardStyles'
import {CardSyncBadge} from './CardSyncBadge'
import {type CardAction, CardTitle} from './CardTitle'
import {CardSubtasks, CardPriorityPopover} from './lazyCardOverlays'
import {TaskCardOverlayProvider} from './TaskCardOverlayProvider'

export type {TaskListCardProps} from './cardProps'

/**
 * The one row that shows a task. It writes nothing itself: its owner is told what the user wants, and
 * tells them when that fails. A list of rows stands in a `TaskCardHost`; a row without one brings its own.
 */
export const TaskListCard = memo(function TaskListCard(props: TaskListCardProps) {
  const row = <Row {...props} />
  return use(TaskCardOverlayContext) ? (
    row
  ) : (
    <TaskCardOverlayProvider card={props}>{row}</TaskCardOverlayProvider>
  )
})

const SubtasksLayer = (props: TaskCardOverlayProps) => (
  <CardSubtasks {...props} renderCard={card => <TaskListCard key={card.task.id} {...card} />} />
)

function Row(props: TaskListCardProps) {
  const {task, onHelpTask} = props
  const {readOnly = false, deleteOnly = false, showSubtasksSwipeAction = true} = props
  const host = use(TaskCardOverlayContext)!
  const swipe = useRowSwipe(task.id)

  const isSuggestion = props.variant === 'aiSuggestion'
  const isEditable = !readOnly && !deleteOnly
  const isCompleted = isTaskCompleted(task)
  const burst = useTaskCompletionAnimation(isCompleted, () => props.onToggleTask(task), task.id)
  const toggle = () => {
    if (!isEditable) return
    if (!isCompleted) host.close()
    burst.press()
  }
  const remove = () => props.onDeleteTask(task.id)
  const openPriority = (anchor: AnchorRect | null) => host.open(CardPriorityPopover, props, anchor)
  const help = onHelpTask && !task.isVirtual ? () => onHelpTask(task) : undefined
  const openSubtasks =
    showSubtasksSwipeAction && !task.isVirtual ? () => host.open(SubtasksLayer, props) : undefined

  const {delete: deleteLabel, priority, subtasks} = tasksScreenCopy
  const actions: CardAction[] = []
  if (isEditable && help) actions.push({label: 'AI', run: help})
  if (isEditable && openSubtasks) actions.push({label: subtasks, run: openSubtasks})
  if (isEditable) actions.push({label: priority, run: () => openPriority(null)})
  if (!readOnly || deleteOnly) actions.push({label: deleteLabel, run: remove})

  const face = (
    <Face
      card={props}
      isEditable={isEditable}
      isCompleting={burst.isBursting}
      isSwiping={swipe.isActive}
      onToggle={toggle}
      onCompletionEnd={burst.end}
      actions={isSuggestion && !deleteOnly ? [] : actions}
    />
  )
  if (isSuggestion && !deleteOnly) return <View {...labeledGroupProps(task.title)}>{face}</View>
  return (
    <TaskSwipeableRow
      key={swipe.resetKey}
      title={task.title}
      completed={isCompleted}
      deleteOnly={deleteOnly}
      disabled={readOnly && !deleteOnly}
      showAiSwipeAction={help !== undefined}
      showSubtasksSwipeAction={openSubtasks !== undefined}
      onToggleTask={toggle}
      onDeleteTask={remove}
      onHelpTask={() => help?.()}
      onOpenSubtasks={() => openSubtasks?.()}
      onOpenPriority={openPriority}
      onSwipeActiveChange={swipe.setActive}
    >
      {face}
    </TaskSwipeableRow>
  )
}

interface FaceProps {
  card: TaskListCardProps
  isEditable: boolean
  isCompleting: boolean
  isSwiping: boolean
  onToggle: () => void
  onCompletionEnd: () => void
  actions: readonly CardAction[]
}

function Face({
  card,
  isEditable,
  isCompleting,
  isSwiping,
  onToggle,
  onCompletionEnd,
  actions,
}: FaceProps) {
  const {task, showWorkspace = true, variant, aiSuggestionSelected, onToggleAiSuggestion} = card
  const {onOpenTask, onOpenHelpRun} = card
  const styles = useCardStyles()
  const face = useRowFocus(task.id)
  const now = useTaskCardNow()
  const currentUserId = useAuth().user?.id
  const hasAgents = useDataSelector(data => data.aiAgents.length > 0)
  const isLarge = useLargeText()

  const isSuggestion = variant === 'aiSuggestion'
  const isSelectable =
    isSuggestion && aiSuggestionSelected !== undefined && onToggleAiSuggestion !== undefined
  const isCompleted = !isSelectable && isTaskCompleted(task)
  const project = findRecordWorkspace(task, card.workspaces)
  const meta = isCompleted ? [] : getCardMeta(task, now)
  const isCompact =
    meta.every(({kind}) => kind === 'subtasks') && (!showWorkspace || project === null)
  const runId = getCardRunId(task)
  const canAssign = isEditable && card.onUpdateTaskAssignee !== undefined
  // Kept free from the start: the title would break anew when the agents arrive.
  const hasBadgePlace =
    !isSuggestion && (canAssign || isAssigneeShown(task, project, currentUserId))
  const isButton = !isSelectable && onOpenTask !== undefined
  const canOpen = isEditable && !isSwiping && !isCompleting
  return (
    <View
      ref={face}
      style={[styles.card, isCompact && styles.compactCard, isCompleted && styles.completedCard]}
    >
      <View style={[styles.main, isLarge && styles.largeMain]}>
        {isSelectable ? (
          <SuggestionCheckbox
            task={task}
            isSelected={aiSuggestionSelected}
            onToggle={onToggleAiSuggestion}
          />
        ) : (
          <CardCheckbox
            task={task}
            isSquare={isSuggestion}
            isCompleted={isCompleted}
            isCompleting={isCompleting}
            disabled={!isEditable || isCompleting}
            onPress={onToggle}
            onCompletionEnd={onCompletionEnd}
          />
        )}
        <View
          style={[
            styles.middle,
            isLarge && styles.largeMiddle,
            isLarge && hasBadgePlace && styles.middleOfBadge,
          ]}
        >
          <CardTitle
            title={task.title}
            meta={meta}
            isTight={isCompact}
            isCompleted={isCompleted}
            isButton={isButton}
            isWhole={!isButton || isLarge}
            disabled={!canOpen}
            onPress={() => onOpenTask?.(task)}
            actions={actions}
          />
          {task.sync && <CardSyncBadge taskId={task.id} sync={task.sync} />}
        </View>
        <CardAside
          card={card}
          now={now}
          project={project}
          isEditable={isEditable}
          isCompleted={isCompleted}
          hasBadgePlace={hasBadgePlace}
        />
      </View>
      {runId !== null && <AgentRunStrip runId={runId} card={card} />}
      {onOpenHelpRun && task.helpRun?.id && (
        <View style={styles.strip}>
          <HelpExecutionFooter task={task} onPress={id => onOpenHelpRun(task, id)} />
        </View>
      )}
      {hasAgents && hasBadgePlace && (
        <AssigneeBadge card={card} project={project} isButton={canAssign} />
      )}
    </View>
  )
}
