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
import {getTaskPriorityLabel} from '../cardLabels'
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

/**
 * The row that shows a task in every list. It only calls the handlers in its props, which save
 * changes and report errors. A list wraps its rows in a `TaskCardOverlayProvider`; a single row
 * creates its own.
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
  const overlays = use(TaskCardOverlayContext)!
  const swipe = useRowSwipe(task.id)

  const isSuggestion = props.variant === 'aiSuggestion'
  const isEditable = !readOnly && !deleteOnly
  const isCompleted = isTaskCompleted(task)
  const burst = useTaskCompletionAnimation(isCompleted, () => props.onToggleTask(task), task.id)
  const toggle = () => {
    if (!isEditable) return
    if (!isCompleted) overlays.close()
    burst.press()
  }
  const remove = () => props.onDeleteTask(task.id)
  const openPriority = (anchor: AnchorRect | null) =>
    overlays.open(CardPriorityPopover, props, anchor)
  const help = onHelpTask && !task.isVirtual ? () => onHelpTask(task) : undefined
  const openSubtasks =
    showSubtasksSwipeAction && !task.isVirtual
      ? () => overlays.open(SubtasksLayer, props)
      : undefined

  const {delete: deleteLabel, priority, subtasks} = tasksScreenCopy
  const actions: CardAction[] = []
  if (isEditable && help) actions.push({label: 'AI', run: help})
  if (isEditable && openSubtasks) actions.push({label: subtasks, run: openSubtasks})
  if (isEditable) actions.push({label: priority, run: () => openPriority(null)})
  if (!readOnly || deleteOnly) actions.push({label: deleteLabel, run: remove})

  const cardContent = (
    <CardContent
      card={props}
      isEditable={isEditable}
      isCompleting={burst.isBursting}
      isSwiping={swipe.isActive}
      onToggle={toggle}
      onCompletionEnd={burst.end}
      actions={isSuggestion && !deleteOnly ? [] : actions}
    />
  )
  if (isSuggestion && !deleteOnly)
    return <View {...labeledGroupProps(task.title)}>{cardContent}</View>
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
      {cardContent}
    </TaskSwipeableRow>
  )
}

interface CardContentProps {
  card: TaskListCardProps
  isEditable: boolean
  isCompleting: boolean
  isSwiping: boolean
  onToggle: () => void
  onCompletionEnd: () => void
  actions: readonly CardAction[]
}

function CardContent({
  card,
  isEditable,
  isCompleting,
  isSwiping,
  onToggle,
  onCompletionEnd,
  actions,
}: CardContentProps) {
  const {task, showWorkspace = true, variant, aiSuggestionSelected, onToggleAiSuggestion} = card
  const {onOpenTask, onOpenHelpRun} = card
  const styles = useCardStyles()
  const cardRef = useRowFocus(task.id)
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
  // Reserved before the agents are loaded, so that the title doesn't rewrap when they arrive.
  const hasBadgeSpace =
    !isSuggestion && (canAssign || isAssigneeShown(task, project, currentUserId))
  const isButton = !isSelectable && onOpenTask !== undefined
  const canOpen = isEditable && !isSwiping && !isCompleting
  return (
    <View
      ref={cardRef}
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
            isLarge && hasBadgeSpace && styles.middleOfBadge,
          ]}
        >
          <CardTitle
            title={task.title}
            priorityLabel={isCompleted ? undefined : getTaskPriorityLabel(task)}
            meta={meta}
            isTight={isCompact}
            isCompleted={isCompleted}
            isButton={isButton}
            isUntruncated={!isButton || isLarge}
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
          hasBadgeSpace={hasBadgeSpace}
        />
      </View>
      {runId !== null && <AgentRunStrip runId={runId} card={card} />}
      {onOpenHelpRun && task.helpRun?.id && (
        <View style={styles.strip}>
          <HelpExecutionFooter task={task} onPress={id => onOpenHelpRun(task, id)} />
        </View>
      )}
      {hasAgents && hasBadgeSpace && (
        <AssigneeBadge card={card} project={project} isButton={canAssign} />
      )}
    </View>
  )
}
