import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {type ReactElement, type ReactNode, useLayoutEffect, useMemo, useRef, useState} from 'react'
import {Pressable, RefreshControl, StyleSheet, View} from 'react-native'
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import {useTranslation} from '@/i18n/i18n'
import {usePullToRefreshProps} from '@/ui/kit/pullToRefreshProps'
import type {usePullRefresh} from '@/ui/kit/usePullRefresh'
import {ListCell} from '@/ui/ListCell'
import {AnimatedChevron, COLLAPSE_TIMING} from '@/ui/small/AnimatedChevron'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useClosingRows} from '@/ui/useClosingRows'
import {WindowedList} from '@/ui/WindowedList'
import {TaskCardHost} from './card/TaskCardHost'
import {TaskListCard, type TaskListCardProps} from './card/TaskListCard'
import type {TaskGroupId, TaskTab} from './constants'
import {tasksScreenCopy} from './copy'
import {isTaskCompleted, type TaskGroup} from './listLogic'
import {buildListRows, isFolded, type ListRow} from './listRows'

/** What every row is given besides its task. */
type RowHandlers = Pick<
  TaskListCardProps,
  | 'workspaces'
  | 'onDeleteTask'
  | 'onHelpTask'
  | 'onOpenHelpRun'
  | 'onOpenTask'
  | 'onToggleTask'
  | 'onUpdateTaskAssignee'
  | 'onUpdateTaskDate'
  | 'onUpdateTaskWorkspace'
  | 'onUpdateTaskPriority'
>

interface TaskGroupsListProps extends RowHandlers {
  groups: readonly TaskGroup[]
  currentTab: TaskTab
  collapsedGroupIds: ReadonlySet<TaskGroupId>
  /** These show all of their tasks. */
  expandedGroupIds: ReadonlySet<TaskGroupId>
  onToggleGroup: (groupId: TaskGroupId) => void
  onExpandGroup: (groupId: TaskGroupId) => void
  /** Scrolls away with the tasks. */
  header?: ReactElement
  /** Stands below the header while there are no groups. */
  placeholder?: ReactElement
  /** Without it there is nothing to pull. */
  pullRefresh?: ReturnType<typeof usePullRefresh>
}

/** The whole screen as one list of rows, of which only those in view are drawn. */
export function TaskGroupsList({
  groups,
  currentTab,
  collapsedGroupIds,
  expandedGroupIds,
  onToggleGroup,
  onExpandGroup,
  header,
  placeholder,
  pullRefresh,
  ...handlers
}: TaskGroupsListProps) {
  const refreshColors = usePullToRefreshProps()
  const isCompletedOpen = !isFolded(currentTab, collapsedGroupIds)
  const fold = useFold(isCompletedOpen, currentTab)
  const allRows = useMemo(
    () =>
      buildListRows(groups, {expandedGroupIds, isCompletedOpen, areCompletedShown: fold.isShown}),
    [groups, expandedGroupIds, isCompletedOpen, fold.isShown],
  )
  const {list, rows} = useClosingRows(allRows)

  const renderRow = ({item: row}: {item: ListRow}) => {
    switch (row.kind) {
      case 'header':
        return <GroupHeader row={row} onToggle={onToggleGroup} />
      case 'more':
        return <ShowMore row={row} onExpand={onExpandGroup} />
      case 'task': {
        const card = <TaskListCard task={row.task} {...handlers} />
        return isTaskCompleted(row.task) ? (
          <Folding progress={fold.progress}>{card}</Folding>
        ) : (
          <View style={styles.card}>{card}</View>
        )
      }
    }
  }
  return (
    <TaskCardHost>
      <WindowedList
        ref={list}
        data={rows}
        renderItem={renderRow}
        keyExtractor={keyOf}
        getItemType={typeOf}
        CellRendererComponent={ListCell}
        ListHeaderComponent={header}
        ListEmptyComponent={placeholder}
        ListFooterComponent={footer}
        contentContainerStyle={styles.content}
        showsVerticalScrollIndicator={false}
        keyboardShouldPersistTaps="handled"
        // A task that arrives above the others should be seen, not scrolled past.
        maintainVisibleContentPosition={alwaysFromTheTop}
        onScrollBeginDrag={pullRefresh?.onPullBegin}
        onScrollEndDrag={pullRefresh?.onPullEnd}
        onScroll={pullRefresh?.onPullScroll}
        // Always there: a list that gets one later starts anew, with its header and what is typed there.
        refreshControl={
          <RefreshControl
            enabled={pullRefresh !== undefined}
            refreshing={pullRefresh?.refreshing ?? false}
            onRefresh={pullRefresh?.onRefresh}
            {...refreshColors}
          />
        }
      />
    </TaskCardHost>
  )
}

const alwaysFromTheTop = {disabled: true}

const keyOf = (row: ListRow) => row.key

/** A row is handed on only to a task that is drawn in the same way. */
const typeOf = (row: ListRow) =>
  row.kind === 'task' && isTaskCompleted(row.task) ? 'completed' : row.kind

/**
 * The completed tasks fade while they unfold and before they leave. Nothing stands below them, so the
 * rows in view are all that has to move.
 */
function useFold(isOpen: boolean, tab: TaskTab) {
  const progress = useSharedValue(Number(isOpen))
  const drawnTab = useRef(tab)
  const [shown, setShown] = useState({isOpen, tab})
  // Another tab is another list: only a press on the heading folds.
  if (shown.tab !== tab || (isOpen && !shown.isOpen)) setShown({isOpen, tab})

  useLayoutEffect(() => {
    const isSameTab = drawnTab.current === tab
    drawnTab.current = tab
    progress.set(isSameTab ? withTiming(Number(isOpen), COLLAPSE_TIMING) : Number(isOpen))
    if (isOpen) return
    const leave = () => setShown(last => (last.isOpen ? {isOpen, tab} : last))
    const timer = setTimeout(leave, COLLAPSE_TIMING.duration)
    return () => clearTimeout(timer)
  }, [isOpen, tab, progress])
  return {isShown: shown.isOpen, progress}
}

function Folding({progress, children}: {progress: SharedValue<number>; children: ReactNode}) {
  const look = useAnimatedStyle(() => ({
    opacity: progress.get(),
    transform: [{translateY: -12 * (1 - progress.get())}],
  }))
  return <Animated.View style={[styles.card, look]}>{children}</Animated.View>
}

interface GroupHeaderProps {
  row: ListRow & {kind: 'header'}
  onToggle: (groupId: TaskGroupId) => void
}

function GroupHeader({row, onToggle}: GroupHeaderProps) {
  const themed = useThemedStyles(rowStyles)
  const {muted} = useColors()
  const {groupId, count, isFirst, isOpen, canFold} = row
  const label = useTranslation().t(`taskGroups.${groupId}`)
  const style = [styles.header, !isFirst && styles.nextHeader]
  const content = (
    <>
      {canFold && <AnimatedChevron expanded={isOpen} color={muted} size={16} />}
      <Text numberOfLines={1} style={themed.label}>
        {label}
      </Text>
      <View style={themed.count}>
        <Text style={themed.countText}>{count}</Text>
      </View>
    </>
  )
  if (!canFold) {
    return (
      <View accessible accessibilityRole="header" aria-label={`${label}: ${count}`} style={style}>
        {content}
      </View>
    )
  }
  return (
    <Pressable
      accessibilityRole="button"
      accessibilityLabel={`${label}: ${count}`}
      aria-expanded={isOpen}
      onPress={() => onToggle(groupId)}
      style={style}
    >
      {content}
    </Pressable>
  )
}

interface ShowMoreProps {
  row: ListRow & {kind: 'more'}
  onExpand: (groupId: TaskGroupId) => void
}

function ShowMore({row, onExpand}: ShowMoreProps) {
  const themed = useThemedStyles(rowStyles)
  const {muted} = useColors()
  return (
    <Pressable
      accessibilityRole="button"
      onPress={() => onExpand(row.groupId)}
      style={({pressed}) => [styles.more, pressed && styles.pressed]}
    >
      <Text style={themed.moreText}>{tasksScreenCopy.showMore(row.hiddenCount)}</Text>
      <ChevronDown size={14} color={muted} />
    </Pressable>
  )
}

const styles = StyleSheet.create({
  content: {paddingHorizontal: 8},
  card: {paddingBottom: 10},
  header: {minHeight: 28, marginBottom: 8, flexDirection: 'row', alignItems: 'center', gap: 6},
  nextHeader: {marginTop: 10},
  more: {
    minHeight: 36,
    marginBottom: 10,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
  },
  pressed: {opacity: 0.7},
  // Clear of the tab bar.
  footer: {height: 96},
})

const footer = <View style={styles.footer} />

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    label: {flexShrink: 1, fontSize: 15, fontWeight: '600', color: colors.ink},
    count: {
      minWidth: 20,
      height: 18,
      paddingHorizontal: 6,
      borderRadius: 9,
      alignItems: 'center',
      justifyContent: 'center',
      backgroundColor: colors.cream,
    },
    countText: {fontSize: 11, fontWeight: '600', color: colors.muted},
    moreText: {fontSize: 13, fontWeight: '500', color: colors.muted},
  })
