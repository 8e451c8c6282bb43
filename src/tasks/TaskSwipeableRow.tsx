import Check from 'lucide-react-native/icons/check'
import Flag from 'lucide-react-native/icons/flag'
import ListChecks from 'lucide-react-native/icons/list-checks'
import {type ComponentRef, type ReactNode, useRef} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import {SwipeDirection} from 'react-native-gesture-handler/ReanimatedSwipeable'
import Animated, {interpolate, type SharedValue, useAnimatedStyle} from 'react-native-reanimated'
import {AIIcon} from '@/ui/marks/AIIcon'
import {type AnchorRect, measureAnchor} from '@/ui/measureAnchor'
import {SwipeableCard} from '@/ui/rows/SwipeableCard'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MOBILE_SWIPE_DELETE_BUTTON_SIZE,
  MobileSwipeDeleteAction,
  SwipeActionButton,
  SwipeActionsPane,
  SwipeReveal,
} from '@/ui/rows/swipeActions'
import {useRowActions} from '@/ui/rows/useRowActions'
import {useColors, useTaskCompletionColors} from '@/ui/theme/ThemeProvider'
import {
  MOBILE_SWIPE_ACTIONS_THRESHOLD,
  MOBILE_SWIPE_AI_ACTION_OFFSET,
  MOBILE_SWIPE_COMPLETE_THRESHOLD,
  MOBILE_SWIPE_DELETE_ONLY_WIDTH,
} from './constants'
import {tasksScreenCopy} from './copy'

export interface TaskSwipeableRowProps {
  title: string
  /** The content of the card. */
  children: ReactNode
  completed: boolean
  /** Makes “delete” the only action. */
  deleteOnly?: boolean
  /** Turns swiping off. */
  disabled?: boolean
  showAiSwipeAction?: boolean
  showSubtasksSwipeAction?: boolean
  onToggleTask: () => void
  onDeleteTask: () => void
  onHelpTask: () => void
  onOpenSubtasks: () => void
  /**
   * Opens the priority popover; the row stays open. `anchor` is null if the button couldn't be
   * measured.
   */
  onOpenPriority: (anchor: AnchorRect | null) => void
  /**
   * Called with true when the actions start to slide open and with false when they have stopped.
   */
  onSwipeActiveChange?: (active: boolean) => void
}

/** A task row: a swipe to the right completes the task, a swipe to the left reveals its actions. */
export function TaskSwipeableRow({
  title,
  children,
  completed,
  deleteOnly = false,
  disabled = false,
  showAiSwipeAction = true,
  showSubtasksSwipeAction = true,
  onToggleTask,
  onDeleteTask,
  onHelpTask,
  onOpenSubtasks,
  onOpenPriority,
  onSwipeActiveChange,
}: TaskSwipeableRowProps) {
  const actions = useRowActions(onSwipeActiveChange)
  const {row, isUncovered, closeAnd, swipe, focus} = actions
  // True until the row has closed, so that one swipe completes the task only once.
  const hasCompleted = useRef(false)
  const canComplete = !disabled && !deleteOnly && !completed
  const complete = () => {
    if (hasCompleted.current || !canComplete) return
    hasCompleted.current = true
    closeAnd(onToggleTask)()
  }

  return (
    <SwipeableCard
      title={title}
      actions={actions}
      enabled={!disabled}
      leftThreshold={MOBILE_SWIPE_COMPLETE_THRESHOLD}
      rightThreshold={MOBILE_SWIPE_ACTIONS_THRESHOLD}
      // `direction` is that of the swipe: a swipe to the right opens the left pane.
      onSwipeableWillOpen={direction => {
        if (direction === SwipeDirection.RIGHT) complete()
        else swipe.onSwipeableWillOpen()
      }}
      onSwipeableOpen={direction => {
        swipe.onSwipeableOpen()
        if (direction === SwipeDirection.RIGHT) row.current?.close()
      }}
      onSwipeableClose={() => {
        hasCompleted.current = false
        swipe.onSwipeableClose()
      }}
      renderLeftActions={
        canComplete
          ? progress => (
              <View style={styles.leftPane}>
                {isUncovered && <CompleteAction progress={progress} onPress={complete} />}
              </View>
            )
          : undefined
      }
      renderRightActions={
        disabled
          ? undefined
          : progress => (
              <Actions
                progress={progress}
                isUncovered={isUncovered}
                deleteOnly={deleteOnly}
                {...focus}
                onDelete={closeAnd(onDeleteTask)}
                onOpenPriority={onOpenPriority}
                onOpenSubtasks={showSubtasksSwipeAction ? closeAnd(onOpenSubtasks) : undefined}
                onHelp={showAiSwipeAction ? closeAnd(onHelpTask) : undefined}
              />
            )
      }
    >
      {children}
    </SwipeableCard>
  )
}

interface CompleteActionProps {
  progress: SharedValue<number>
  onPress: () => void
}

function CompleteAction({progress, onPress}: CompleteActionProps) {
  const completion = useTaskCompletionColors()
  const look = useAnimatedStyle(() => {
    const open = progress.get()
    return {
      opacity: interpolate(open, [0, 0.14, 0.44], [0, 0.64, 1], 'clamp'),
      transform: [
        {translateX: interpolate(open, [0, 0.44], [-18, 0], 'clamp')},
        {scale: interpolate(open, [0, 0.3, 1], [0.5, 0.82, 1], 'clamp')},
      ],
    }
  })
  return (
    <Animated.View style={look}>
      <SwipeActionButton
        accessibilityLabel={tasksScreenCopy.completeTask}
        fill={completion.card}
        border={completion.cardBorder}
        // Not focusable: keyboard users complete the task with the card's checkbox.
        tabIndex={-1}
        onPress={onPress}
      >
        <Check size={18} color={completion.accent} />
      </SwipeActionButton>
    </Animated.View>
  )
}

interface ActionsProps {
  progress: SharedValue<number>
  isUncovered: boolean
  deleteOnly: boolean
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
  onDelete: () => void
  onOpenPriority: (anchor: AnchorRect | null) => void
  onOpenSubtasks?: () => void
  onHelp?: () => void
}

function Actions({
  progress,
  isUncovered,
  deleteOnly,
  onFocus,
  onBlur,
  onDelete,
  onOpenPriority,
  onOpenSubtasks,
  onHelp,
}: ActionsProps) {
  const colors = useColors()
  const priority = useRef<ComponentRef<typeof View>>(null)
  const actionCount = deleteOnly ? 1 : 2 + Number(!!onOpenSubtasks) + Number(!!onHelp)
  const width = deleteOnly ? MOBILE_SWIPE_DELETE_ONLY_WIDTH : paneWidth(actionCount)
  const reveal = (fromEdge: number) => ({
    progress,
    actionCount,
    index: actionCount - 1 - fromEdge,
  })
  const focus = {onFocus, onBlur}
  return (
    <SwipeActionsPane width={width}>
      <MobileSwipeDeleteAction
        {...reveal(0)}
        {...focus}
        accessibilityLabel={tasksScreenCopy.delete}
        onPress={onDelete}
      />
      {isUncovered && !deleteOnly && (
        <SwipeReveal {...reveal(1)}>
          <View ref={priority} collapsable={false}>
            <SwipeActionButton
              {...focus}
              accessibilityLabel={tasksScreenCopy.priority}
              fill={colors.amberSoft}
              onPress={() => void measureAnchor(priority.current).then(onOpenPriority)}
            >
              <Flag size={18} color={colors.amber} />
            </SwipeActionButton>
          </View>
        </SwipeReveal>
      )}
      {isUncovered && !deleteOnly && onOpenSubtasks && (
        <SwipeReveal {...reveal(2)}>
          <SwipeActionButton
            {...focus}
            accessibilityLabel={tasksScreenCopy.subtasks}
            fill={colors.cream}
            border={colors.border}
            onPress={onOpenSubtasks}
          >
            <ListChecks size={18} color={colors.muted} />
          </SwipeActionButton>
        </SwipeReveal>
      )}
      {isUncovered && !deleteOnly && onHelp && (
        <SwipeReveal {...reveal(onOpenSubtasks ? 3 : 2)}>
          <SwipeActionButton {...focus} accessibilityLabel="AI" onPress={onHelp}>
            <AIIcon size={MOBILE_SWIPE_DELETE_BUTTON_SIZE} />
          </SwipeActionButton>
        </SwipeReveal>
      )}
    </SwipeActionsPane>
  )
}

const paneWidth = (actionCount: number) =>
  MOBILE_SWIPE_DELETE_BUTTON_SIZE * actionCount +
  MOBILE_SWIPE_ACTION_GAP * (actionCount - 1) +
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET +
  MOBILE_SWIPE_AI_ACTION_OFFSET

const styles = StyleSheet.create({
  leftPane: {width: 66, paddingLeft: 14, justifyContent: 'center'},
})
