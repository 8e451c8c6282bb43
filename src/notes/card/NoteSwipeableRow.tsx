/*
 * Wraps a card in a row that uncovers buttons for deleting, pinning and choosing a project.
 * `useRowActions` supplies the state shared by the row and its buttons: whether the actions are
 * uncovered, the focus handlers, and `closeAnd`, which wraps the callbacks before they reach a
 * button. A delete-only row has a single, narrower pane, and a disabled row has no buttons.
 */
import BriefcaseBusiness from 'lucide-react-native/icons/briefcase-business'
import type {ComponentRef, ReactNode, RefObject} from 'react'
import {type FocusEvent, View} from 'react-native'
import type {SharedValue} from 'react-native-reanimated'
import {noteEditorCopy} from '@/note-editor/copy'
import {TandeoPinIcon} from '@/note-editor/TandeoPinIcon'
import {SwipeableCard} from '@/ui/rows/SwipeableCard'
import {
  MobileSwipeDeleteAction,
  SwipeActionButton,
  SwipeActionsPane,
  SwipeReveal,
} from '@/ui/rows/swipeActions'
import {useRowActions} from '@/ui/rows/useRowActions'
import {useColors} from '@/ui/theme/ThemeProvider'
import {notesScreenCopy} from '../copy'

interface NoteSwipeableRowProps {
  title: string
  /** The note's card. */
  children: ReactNode
  /** Shows only the delete action. */
  deleteOnly?: boolean
  /** Disables swiping. */
  disabled?: boolean
  /**
   * Changes the button's label only; the icon and its colors are the same in both states.
   */
  pinned: boolean
  onDeleteNote: () => void
  onPinNote: () => void
  onWorkspaceNote: () => void
  /** Called with true while the actions are open. */
  onSwipeActiveChange?: (active: boolean) => void
  /** The workspace button, which the project picker is positioned next to. */
  workspaceActionRef: RefObject<ComponentRef<typeof View> | null>
}

/** Reveals the note's actions when swiped to the left. */
export function NoteSwipeableRow({
  title,
  children,
  deleteOnly = false,
  disabled = false,
  pinned,
  workspaceActionRef,
  onDeleteNote,
  onPinNote,
  onWorkspaceNote,
  onSwipeActiveChange,
}: NoteSwipeableRowProps) {
  const actions = useRowActions(onSwipeActiveChange)
  const {isUncovered, closeAnd, focus} = actions
  // Disabling works twice: `enabled` is false, and there is no renderer, so no buttons are mounted
  // that a keyboard or screen reader could reach.
  return (
    <SwipeableCard
      title={title}
      actions={actions}
      enabled={!disabled}
      renderRightActions={
        disabled
          ? undefined
          : progress => (
              <Actions
                progress={progress}
                deleteOnly={deleteOnly}
                isUncovered={isUncovered}
                pinned={pinned}
                workspaceActionRef={workspaceActionRef}
                onDelete={closeAnd(onDeleteNote)}
                onPin={closeAnd(onPinNote)}
                onWorkspace={closeAnd(onWorkspaceNote)}
                {...focus}
              />
            )
      }
    >
      {children}
    </SwipeableCard>
  )
}

interface ActionsProps {
  /**
   * A Reanimated shared value, so the buttons can follow the finger without a React render for
   * every frame.
   */
  progress: SharedValue<number>
  deleteOnly: boolean
  /**
   * Pinning and choosing a project are mounted only while this is true, whereas deleting is
   * mounted regardless.
   */
  isUncovered: boolean
  pinned: boolean
  workspaceActionRef: RefObject<ComponentRef<typeof View> | null>
  onDelete: () => void
  onPin: () => void
  onWorkspace: () => void
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
}

function Actions({
  progress,
  deleteOnly,
  isUncovered,
  pinned,
  workspaceActionRef,
  onDelete,
  onPin,
  onWorkspace,
  ...focus
}: ActionsProps) {
  const colors = useColors()
  // Positions count from 0 for the project to 2 for deleting. In a delete-only row the requested
  // index is ignored, so `reveal(2)` yields index 0 of 1 and not a position outside the row.
  const reveal = (index: number) =>
    deleteOnly ? {progress, actionCount: 1, index: 0} : {progress, actionCount: 3, index}
  // The project button sits in a view with `collapsable={false}`, because Android may otherwise
  // flatten a plain wrapper away and leave nothing to measure for the picker. The remaining props
  // in `focus` go to each button, so moving focus between them is reported by all three.
  return (
    <SwipeActionsPane width={deleteOnly ? 60 : 160}>
      <MobileSwipeDeleteAction
        {...reveal(2)}
        {...focus}
        accessibilityLabel={notesScreenCopy.delete}
        onPress={onDelete}
      />
      {isUncovered && !deleteOnly && (
        <>
          <SwipeReveal {...reveal(1)}>
            <SwipeActionButton
              {...focus}
              accessibilityLabel={pinned ? noteEditorCopy.unpin : noteEditorCopy.pin}
              fill={colors.cream}
              onPress={onPin}
            >
              <TandeoPinIcon size={15} color={colors.violet} />
            </SwipeActionButton>
          </SwipeReveal>
          <SwipeReveal {...reveal(0)}>
            <View ref={workspaceActionRef} collapsable={false}>
              <SwipeActionButton
                {...focus}
                accessibilityLabel={notesScreenCopy.workspace}
                fill={colors.amberSoft}
                onPress={onWorkspace}
              >
                <BriefcaseBusiness size={18} strokeWidth={2.5} color={colors.amber} />
              </SwipeActionButton>
            </View>
          </SwipeReveal>
        </>
      )}
    </SwipeActionsPane>
  )
}
