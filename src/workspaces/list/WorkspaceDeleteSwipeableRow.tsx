/*
 * Wraps a card in a swipeable row with a single delete button on its right. The object from
 * `useRowActions` serves both the row and the button, and reports movement to the parent through
 * `onSwipeActiveChange`. Swiping only reveals the button; `onDelete` is tied to pressing it.
 */
import type {ReactNode} from 'react'
import {suppressClickAfterDrag} from '@/ui/rows/rowGestures'
import {SwipeableCard} from '@/ui/rows/SwipeableCard'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MOBILE_SWIPE_DELETE_BUTTON_SIZE,
  MobileSwipeDeleteAction,
  SwipeActionsPane,
} from '@/ui/rows/swipeActions'
import {useRowActions} from '@/ui/rows/useRowActions'
import {workspacesCopy} from '../copy'

interface WorkspaceDeleteSwipeableRowProps {
  title: string
  children: ReactNode
  onDelete: () => void
  /** Called with true when the row starts to move, and with false when it stops. */
  onSwipeActiveChange: (active: boolean) => void
}

/**
 * The pane must hold the button together with the space on both sides of it, so the width is their
 * sum.
 */
const PANE_WIDTH =
  MOBILE_SWIPE_DELETE_BUTTON_SIZE + MOBILE_SWIPE_ACTION_GAP + MOBILE_SWIPE_ACTION_TRAILING_OFFSET

/** Shows a delete button when the row is swiped to the left. */
export function WorkspaceDeleteSwipeableRow({
  title,
  children,
  onDelete,
  onSwipeActiveChange,
}: WorkspaceDeleteSwipeableRowProps) {
  const actions = useRowActions(onSwipeActiveChange)
  const {setActive, closeAnd, focus} = actions
  // Used for drags that open the row and for those that close it, so that either one marks the row
  // as active and a card can ignore presses meanwhile.
  const beginDrag = () => {
    suppressClickAfterDrag()
    setActive(true)
  }
  return (
    <SwipeableCard
      title={title}
      actions={actions}
      onSwipeableOpenStartDrag={beginDrag}
      onSwipeableCloseStartDrag={beginDrag}
      renderRightActions={progress => (
        <SwipeActionsPane width={PANE_WIDTH}>
          <MobileSwipeDeleteAction
            {...focus}
            progress={progress}
            actionCount={1}
            index={0}
            accessibilityLabel={workspacesCopy.card.delete}
            onPress={closeAnd(onDelete)}
          />
        </SwipeActionsPane>
      )}
    >
      {children}
    </SwipeableCard>
  )
}
