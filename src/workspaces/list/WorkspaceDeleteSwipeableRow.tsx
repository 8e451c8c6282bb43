import {type ReactNode, useRef, useState} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import Swipeable, {type SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'
import type {SharedValue} from 'react-native-reanimated'
import {dropClickOfDrag, isKeyboardFocus} from '@/ui/rowGestures'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MOBILE_SWIPE_DELETE_BUTTON_SIZE,
  MobileSwipeDeleteAction,
} from '@/ui/swipeActions'
import {useKeyboardOpening} from '@/ui/useKeyboardOpening'
import {usePaneAfterRow} from '@/ui/useRowActions'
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
  const row = useRef<SwipeableMethods>(null)
  const [isRaised, setRaised] = useState(false)
  const keyboard = useKeyboardOpening(row)
  const setActive = (isActive: boolean) => {
    setRaised(isActive)
    onSwipeActiveChange(isActive)
  }
  const beginDrag = () => {
    dropClickOfDrag()
    setActive(true)
  }
  const settle = (isOpen: boolean) => {
    keyboard.setOpen(isOpen)
    setActive(false)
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
        onSwipeableOpenStartDrag={beginDrag}
        onSwipeableCloseStartDrag={beginDrag}
        onSwipeableWillOpen={() => setActive(true)}
        onSwipeableOpen={() => settle(true)}
        onSwipeableClose={() => settle(false)}
        renderRightActions={progress => (
          <DeletePane
            progress={progress}
            onFocus={event => {
              if (isKeyboardFocus(event)) keyboard.onFocus()
            }}
            onBlur={keyboard.onBlur}
            onPress={() => {
              setActive(false)
              row.current?.close()
              onDelete()
            }}
          />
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
