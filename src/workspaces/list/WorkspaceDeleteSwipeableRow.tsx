import type {ReactNode} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import type {SharedValue} from 'react-native-reanimated'
import {dropClickOfDrag} from '@/ui/rowGestures'
import {SwipeableCard} from '@/ui/SwipeableCard'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MOBILE_SWIPE_DELETE_BUTTON_SIZE,
  MobileSwipeDeleteAction,
} from '@/ui/swipeActions'
import {usePaneAfterRow, useRowActions} from '@/ui/useRowActions'
import {workspacesCopy} from '../workspacesCopy'

interface WorkspaceDeleteSwipeableRowProps {
  title: string
  /** The card. */
  children: ReactNode
  onDelete: () => void
  /** True while the row moves. */
  onSwipeActiveChange: (active: boolean) => void
}

/** A swipe to the left uncovers the button that deletes. */
export function WorkspaceDeleteSwipeableRow({
  title,
  children,
  onDelete,
  onSwipeActiveChange,
}: WorkspaceDeleteSwipeableRowProps) {
  const actions = useRowActions(onSwipeActiveChange)
  const {setActive, closeAnd, focus} = actions
  const beginDrag = () => {
    dropClickOfDrag()
    setActive(true)
  }
  return (
    <SwipeableCard
      title={title}
      actions={actions}
      onSwipeableOpenStartDrag={beginDrag}
      onSwipeableCloseStartDrag={beginDrag}
      renderRightActions={progress => (
        <DeletePane progress={progress} onPress={closeAnd(onDelete)} {...focus} />
      )}
    >
      {children}
    </SwipeableCard>
  )
}

interface DeletePaneProps {
  progress: SharedValue<number>
  onPress: () => void
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
}

function DeletePane(button: DeletePaneProps) {
  const pane = usePaneAfterRow()
  return (
    <View ref={pane} style={styles.pane}>
      <MobileSwipeDeleteAction
        {...button}
        actionCount={1}
        index={0}
        accessibilityLabel={workspacesCopy.card.delete}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  pane: {
    width:
      MOBILE_SWIPE_DELETE_BUTTON_SIZE +
      MOBILE_SWIPE_ACTION_GAP +
      MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
    paddingRight: MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'flex-end',
  },
})
