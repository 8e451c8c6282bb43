import ClipboardPen from 'lucide-react-native/icons/clipboard-pen'
import FileText from 'lucide-react-native/icons/file-text'
import {type ReactNode, useRef, useState} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import Swipeable, {type SwipeableMethods} from 'react-native-gesture-handler/ReanimatedSwipeable'
import type {SharedValue} from 'react-native-reanimated'
import {dropClickOfDrag, isKeyboardFocus} from '@/ui/rowGestures'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MobileSwipeDeleteAction,
  SwipeActionButton,
  SwipeReveal,
} from '@/ui/swipeActions'
import {useColors} from '@/ui/theme/ThemeProvider'
import {usePaneAfterRow} from '@/ui/useRowActions'
import {calendarScreenCopy} from '../copy'

interface EventSwipeableRowProps {
  children: ReactNode
  /** Uncovered by a swipe to the right. */
  onPrepare?: () => void
  /** These two by one to the left. */
  onNote?: () => void
  onDelete?: () => void
}

const OPEN_THRESHOLD = 60

/** What can be done with an event besides opening it; a button without its handler is left out. */
export function EventSwipeableRow({children, onPrepare, onNote, onDelete}: EventSwipeableRowProps) {
  const row = useRef<SwipeableMethods>(null)
  // Above its neighbours while it moves.
  const [isRaised, setIsRaised] = useState(false)
  const closeAnd = (act: () => void) => () => {
    setIsRaised(false)
    row.current?.close()
    act()
  }
  /** Reached with the keyboard, a button would otherwise stay under the card. */
  const uncover = (open: () => void) => ({
    onFocus: (event: FocusEvent) => {
      if (isKeyboardFocus(event)) open()
    },
    onBlur: () => row.current?.close(),
  })
  return (
    <View style={isRaised ? styles.raised : styles.level}>
      <Swipeable
        ref={row}
        friction={1.5}
        leftThreshold={OPEN_THRESHOLD}
        rightThreshold={OPEN_THRESHOLD}
        overshootLeft={false}
        overshootRight={false}
        containerStyle={styles.row}
        childrenContainerStyle={styles.level}
        onSwipeableOpenStartDrag={dropClickOfDrag}
        onSwipeableCloseStartDrag={dropClickOfDrag}
        onSwipeableWillOpen={() => setIsRaised(true)}
        onSwipeableOpen={() => setIsRaised(false)}
        onSwipeableClose={() => setIsRaised(false)}
        renderLeftActions={
          onPrepare &&
          (progress => (
            <Prepare
              progress={progress}
              onPress={closeAnd(onPrepare)}
              {...uncover(() => row.current?.openLeft())}
            />
          ))
        }
        renderRightActions={
          onNote || onDelete
            ? progress => (
                <NoteAndDelete
                  progress={progress}
                  onNote={onNote && closeAnd(onNote)}
                  onDelete={onDelete && closeAnd(onDelete)}
                  {...uncover(() => row.current?.openRight())}
                />
              )
            : undefined
        }
      >
        {children}
      </Swipeable>
    </View>
  )
}

interface PaneProps {
  progress: SharedValue<number>
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
}

/** All buttons come in together. */
const reveal = (progress: SharedValue<number>) => ({progress, actionCount: 1, index: 0})

function Prepare({progress, onPress, ...focus}: PaneProps & {onPress: () => void}) {
  const {amber, amberSoft} = useColors()
  const pane = usePaneAfterRow()
  return (
    <View ref={pane} style={styles.leftPane}>
      <SwipeReveal {...reveal(progress)} fromLeft>
        <SwipeActionButton
          {...focus}
          accessibilityLabel={calendarScreenCopy.prepareEvent}
          fill={amberSoft}
          onPress={onPress}
        >
          <ClipboardPen size={18} color={amber} />
        </SwipeActionButton>
      </SwipeReveal>
    </View>
  )
}

interface NoteAndDeleteProps extends PaneProps {
  onNote?: () => void
  onDelete?: () => void
}

function NoteAndDelete({progress, onNote, onDelete, ...focus}: NoteAndDeleteProps) {
  const {amber, amberSoft, cream} = useColors()
  const pane = usePaneAfterRow()
  return (
    <View ref={pane} style={styles.rightPane}>
      {onNote && (
        <SwipeReveal {...reveal(progress)}>
          <SwipeActionButton
            {...focus}
            accessibilityLabel={calendarScreenCopy.note}
            fill={cream}
            border={amberSoft}
            onPress={onNote}
          >
            <FileText size={18} color={amber} />
          </SwipeActionButton>
        </SwipeReveal>
      )}
      {onDelete && (
        <MobileSwipeDeleteAction
          {...reveal(progress)}
          {...focus}
          accessibilityLabel={calendarScreenCopy.deleteEvent}
          onPress={onDelete}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  level: {zIndex: 1},
  raised: {zIndex: 50},
  row: {overflow: 'visible'},
  leftPane: {paddingRight: MOBILE_SWIPE_ACTION_GAP, justifyContent: 'center'},
  rightPane: {
    paddingLeft: MOBILE_SWIPE_ACTION_GAP,
    paddingRight: MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
    flexDirection: 'row',
    alignItems: 'center',
    gap: MOBILE_SWIPE_ACTION_GAP,
  },
})
