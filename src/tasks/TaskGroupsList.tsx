import ChevronDown from 'lucide-react-native/icons/chevron-down'
import {type ReactNode, useLayoutEffect, useMemo, useRef, useState} from 'react'
import {Pressable, StyleSheet, View} from 'react-native'
import Animated, {
  type SharedValue,
  useAnimatedStyle,
  useSharedValue,
  withTiming,
} from 'react-native-reanimated'
import {useTranslation} from '@/i18n/i18n'
import {GroupHeading} from '@/ui/listTools/GroupHeading'
import {TabScreenList, type TabScreenListFrame} from '@/ui/listTools/TabScreenList'
import {COLLAPSE_TIMING} from '@/ui/kit/AnimatedChevron'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {TaskCardOverlayProvider} from './card/TaskCardOverlayProvider'
import type {TaskListCardProps} from './card/cardProps'
import {TaskListCard} from './card/TaskListCard'
import type {TaskGroupId, TaskTab} from './constants'
import {tasksScreenCopy} from './copy'
import {isTaskCompleted, type TaskGroup} from './listLogic'
import {buildListRows, isCompletedGroupCollapsed, type ListRow} from './listRows'

/** Props that every `TaskListCard` gets besides its task. */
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

interface TaskGroupsListProps extends RowHandlers, TabScreenListFrame {
  groups: readonly TaskGroup[]
  currentTab: TaskTab
  collapsedGroupIds: ReadonlySet<TaskGroupId>
  /** Groups that show all tasks instead of the first few. */
  expandedGroupIds: ReadonlySet<TaskGroupId>
  onToggleGroup: (groupId: TaskGroupId) => void
  onExpandGroup: (groupId: TaskGroupId) => void
}

/** Renders the whole tasks tab, header included, as one virtualized list. */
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
  const isCompletedOpen = !isCompletedGroupCollapsed(currentTab, collapsedGroupIds)
  const fold = useCompletedGroupAnimation(isCompletedOpen, currentTab)
  const rows = useMemo(
    () =>
      buildListRows(groups, {expandedGroupIds, isCompletedOpen, areCompletedShown: fold.isShown}),
    [groups, expandedGroupIds, isCompletedOpen, fold.isShown],
  )

  const renderRow = (row: ListRow) => {
    switch (row.kind) {
      case 'header':
        return <GroupHeader row={row} onToggle={onToggleGroup} />
      case 'more':
        return <ShowMore row={row} onExpand={onExpandGroup} />
      case 'task': {
        const card = <TaskListCard task={row.task} {...handlers} />
        return isTaskCompleted(row.task) ? (
          <FadingRow progress={fold.progress}>{card}</FadingRow>
        ) : (
          <View style={styles.card}>{card}</View>
        )
      }
    }
  }
  return (
    <TaskCardOverlayProvider>
      <TabScreenList
        rows={rows}
        renderRow={renderRow}
        typeOf={getRowType}
        header={header}
        placeholder={placeholder}
        pullRefresh={pullRefresh}
      />
    </TaskCardOverlayProvider>
  )
}

/** The list recycles a row's view only for rows of the same type. */
const getRowType = (row: ListRow) =>
  row.kind === 'task' && isTaskCompleted(row.task) ? 'completed' : row.kind

/**
 * Animates the completed group; its rows stay mounted until they have faded out. It is the last
 * group, so no other rows have to move.
 */
function useCompletedGroupAnimation(isOpen: boolean, tab: TaskTab) {
  const progress = useSharedValue(Number(isOpen))
  const lastTab = useRef(tab)
  const [shown, setShown] = useState({isOpen, tab})
  // Switching tabs shows the new list at once; only a press on the group heading animates.
  if (shown.tab !== tab || (isOpen && !shown.isOpen)) setShown({isOpen, tab})

  useLayoutEffect(() => {
    const isSameTab = lastTab.current === tab
    lastTab.current = tab
    progress.set(isSameTab ? withTiming(Number(isOpen), COLLAPSE_TIMING) : Number(isOpen))
    if (isOpen) return
    const unmountRows = () => setShown(last => (last.isOpen ? {isOpen, tab} : last))
    const timer = setTimeout(unmountRows, COLLAPSE_TIMING.duration)
    return () => clearTimeout(timer)
  }, [isOpen, tab, progress])
  return {isShown: shown.isOpen, progress}
}

function FadingRow({progress, children}: {progress: SharedValue<number>; children: ReactNode}) {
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
  const {groupId, count, isFirst, isOpen, canFold} = row
  const label = useTranslation().t(`taskGroups.${groupId}`)
  return (
    <GroupHeading
      label={label}
      count={count}
      isFirst={isFirst}
      fold={canFold ? {isOpen, onToggle: () => onToggle(groupId)} : undefined}
    />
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
  card: {paddingBottom: 10},
  more: {
    minHeight: 36,
    marginBottom: 10,
    flexDirection: 'row',
    alignItems: 'center',
    justifyContent: 'center',
    gap: 4,
  },
  pressed: {opacity: 0.7},
})

const rowStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    moreText: {fontSize: 13, fontWeight: '500', color: colors.muted},
  })
