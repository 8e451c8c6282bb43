import type {ReactNode} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import Swipeable from 'react-native-gesture-handler/ReanimatedSwipeable'
import type {SharedValue} from 'react-native-reanimated'
import {dropClickOfDrag} from '@/ui/rowGestures'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MOBILE_SWIPE_DELETE_BUTTON_SIZE,
  MobileSwipeDeleteAction,
} from '@/ui/swipeActions'
import {usePaneAfterRow, useRowActions} from '@/ui/useRowActions'
import {workspacesCopy} from '../workspacesCopy'

interface WorkspaceDeleteSwipeableRowProps {
  /** The card. */
  children: ReactNode
  onDelete: () => void
  /** True while the row moves. */
  onSwipeActiveChange: (active: boolean) => void
}

const OPEN_THRESHOLD = 60

/** A swipe to the left uncovers the button that deletes. */
export function WorkspaceDeleteSwipeableRow({
  children,
  onDelete,
  onSwipeActiveChange,
}: WorkspaceDeleteSwipeableRowProps) {
  const {row, isRaised, setActive, closeAnd, swipe, focus} = useRowActions(onSwipeActiveChange)
  const beginDrag = () => {
    dropClickOfDrag()
    setActive(true)
  }
  return (
    <View style={isRaised ? styles.raised : styles.level}>
      <Swipeable
        ref={row}
        friction={1.5}
        rightThreshold={OPEN_THRESHOLD}
        overshootRight={false}
        containerStyle={styles.row}
        childrenContainerStyle={styles.level}
        {...swipe}
        onSwipeableOpenStartDrag={beginDrag}
        onSwipeableCloseStartDrag={beginDrag}
        renderRightActions={progress => (
          <DeletePane progress={progress} onPress={closeAnd(onDelete)} {...focus} />
        )}
      >
        {children}
      </Swipeable>
    </View>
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
  level: {zIndex: 1},
  raised: {zIndex: 50},
  row: {overflow: 'visible'},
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
