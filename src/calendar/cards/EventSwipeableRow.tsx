import ClipboardPen from 'lucide-react-native/icons/clipboard-pen'
import FileText from 'lucide-react-native/icons/file-text'
import type {ReactNode} from 'react'
import {type FocusEvent, StyleSheet, View} from 'react-native'
import type {SharedValue} from 'react-native-reanimated'
import {SwipeableCard} from '@/ui/rows/SwipeableCard'
import {
  MOBILE_SWIPE_ACTION_GAP,
  MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
  MobileSwipeDeleteAction,
  SwipeActionButton,
  SwipeReveal,
} from '@/ui/rows/swipeActions'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useActionsTabOrder, useRowActions} from '@/ui/rows/useRowActions'
import {calendarScreenCopy} from '../copy'

interface EventSwipeableRowProps {
  title: string
  children: ReactNode
  /** Action that a swipe to the right reveals. */
  onPrepare?: () => void
  /** Action that a swipe to the left reveals, like `onDelete`. */
  onNote?: () => void
  onDelete?: () => void
}

/** Adds swipe actions to an event's card. Actions without a handler are hidden. */
export function EventSwipeableRow({
  title,
  children,
  onPrepare,
  onNote,
  onDelete,
}: EventSwipeableRowProps) {
  const actions = useRowActions()
  const {closeAnd, focus, leftFocus} = actions
  return (
    <SwipeableCard
      title={title}
      actions={actions}
      renderLeftActions={
        onPrepare &&
        (progress => <Prepare progress={progress} onPress={closeAnd(onPrepare)} {...leftFocus} />)
      }
      renderRightActions={
        onNote || onDelete
          ? progress => (
              <NoteAndDelete
                progress={progress}
                onNote={onNote && closeAnd(onNote)}
                onDelete={onDelete && closeAnd(onDelete)}
                {...focus}
              />
            )
          : undefined
      }
    >
      {children}
    </SwipeableCard>
  )
}

interface PaneProps {
  progress: SharedValue<number>
  onFocus: (event: FocusEvent) => void
  onBlur: () => void
}

/** Reveals all buttons at the same time. */
const reveal = (progress: SharedValue<number>) => ({progress, actionCount: 1, index: 0})

function Prepare({progress, onPress, ...focus}: PaneProps & {onPress: () => void}) {
  const {amber, amberSoft} = useColors()
  const pane = useActionsTabOrder()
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
  const pane = useActionsTabOrder()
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
  // The 2 points on the left are for the keyboard focus ring.
  leftPane: {paddingLeft: 2, paddingRight: MOBILE_SWIPE_ACTION_GAP, justifyContent: 'center'},
  rightPane: {
    paddingLeft: MOBILE_SWIPE_ACTION_GAP,
    paddingRight: MOBILE_SWIPE_ACTION_TRAILING_OFFSET,
    flexDirection: 'row',
    alignItems: 'center',
    gap: MOBILE_SWIPE_ACTION_GAP,
  },
})
