import {
  BottomSheetFooter,
  type BottomSheetFooterProps,
  BottomSheetScrollView,
} from '@gorhom/bottom-sheet'
import ListTodo from 'lucide-react-native/icons/list-todo'
import Plus from 'lucide-react-native/icons/plus'
import {Fragment, type ReactNode, useCallback, useState} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import type {Task} from '@/data/types'
import {systemCopy} from '@/i18n/systemCopy'
import {BottomSheet} from '@/ui/BottomSheet'
import {Button} from '@/ui/kit/Button'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {getTaskSubtasks} from './cardLabels'

interface TaskSubtasksSheetProps {
  visible: boolean
  /** The parent task. */
  task: Task
  /** Called when the user closed the sheet. */
  onClose: () => void
  onAdd: () => void
  renderSubtask: (subtask: Task) => ReactNode
}

const HANDLE_HEIGHT = 24
const MIN_HEIGHT = 220
const FOOTER_HEIGHT = 58
const MIN_BOTTOM_MARGIN = 12

/** Returns the sheet's height: that of its content, estimated until it has been measured. */
export function getSubtasksSheetHeight(
  windowHeight: number,
  subtaskCount: number,
  contentHeight: number,
): number {
  const preferredHeight =
    contentHeight > 0 ? contentHeight + HANDLE_HEIGHT : 150 + 70 * subtaskCount
  return Math.min(Math.round(windowHeight * 0.8), Math.max(MIN_HEIGHT, Math.ceil(preferredHeight)))
}

/** Lists a task's subtasks, with a button to add one. The parent component renders the rows. */
export function TaskSubtasksSheet({
  visible,
  task,
  onClose,
  onAdd,
  renderSubtask,
}: TaskSubtasksSheetProps) {
  const themed = useThemedStyles(sheetStyles)
  const colors = useColors()
  const bottomMargin = Math.max(useSafeAreaInsets().bottom, MIN_BOTTOM_MARGIN)
  const {height: windowHeight} = useWindowDimensions()
  const [contentHeight, setContentHeight] = useState(0)
  const subtasks = getTaskSubtasks(task)
  const texts = systemCopy.subtasks
  const snapPoint = getSubtasksSheetHeight(windowHeight, subtasks.length, contentHeight)

  const add = useLatestCallback(onAdd)
  // The sheet remounts its footer when this function changes, so it must be stable.
  const footer = useCallback(
    (props: BottomSheetFooterProps) => <Footer {...props} onAdd={add} />,
    [add],
  )
  return (
    <BottomSheet
      visible={visible}
      title={texts.title}
      snapPoints={[snapPoint]}
      footer={footer}
      onClose={onClose}
    >
      <BottomSheetScrollView
        stickyHeaderIndices={[0]}
        contentContainerStyle={{
          paddingHorizontal: 16,
          paddingBottom: FOOTER_HEIGHT + bottomMargin + 8,
        }}
        onContentSizeChange={(_width: number, height: number) =>
          setContentHeight(last => (Math.abs(last - height) > 4 ? height : last))
        }
      >
        <View style={themed.heading}>
          <Text accessibilityRole="header" style={themed.title}>
            {texts.title}
          </Text>
          {subtasks.length > 0 && <Text style={themed.total}>{texts.total(subtasks.length)}</Text>}
        </View>
        {subtasks.length > 0 ? (
          <View style={styles.rows}>
            {subtasks.map(subtask => (
              <Fragment key={subtask.id}>{renderSubtask(subtask)}</Fragment>
            ))}
          </View>
        ) : (
          <View style={styles.empty}>
            <ListTodo size={28} color={colors.faint} />
            <Text style={themed.emptyTitle}>{texts.emptyTitle}</Text>
            <Text style={themed.total}>{texts.emptyEditable}</Text>
          </View>
        )}
      </BottomSheetScrollView>
    </BottomSheet>
  )
}

function Footer({onAdd, ...rest}: BottomSheetFooterProps & {onAdd: () => void}) {
  const themed = useThemedStyles(sheetStyles)
  const bottomMargin = Math.max(useSafeAreaInsets().bottom, MIN_BOTTOM_MARGIN)
  const {create, createHint} = systemCopy.subtasks
  return (
    <BottomSheetFooter {...rest}>
      <View style={[themed.footer, {paddingBottom: bottomMargin}]}>
        <Button
          label={create}
          accessibilityHint={createHint}
          icon={Plus}
          iconSize={18}
          onPress={onAdd}
          pressedOpacity={0.85}
          style={styles.create}
          labelStyle={styles.createLabel}
        />
      </View>
    </BottomSheetFooter>
  )
}

const styles = StyleSheet.create({
  rows: {gap: 10, paddingTop: 6},
  empty: {paddingVertical: 12, alignItems: 'center', gap: 4},
  create: {minHeight: 48, borderRadius: 16},
  createLabel: {fontSize: 15},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    heading: {
      paddingBottom: 8,
      flexDirection: 'row',
      alignItems: 'baseline',
      justifyContent: 'space-between',
      gap: 12,
      backgroundColor: colors.background,
    },
    title: {fontSize: 18, fontWeight: '600', color: colors.ink},
    total: {fontSize: 13, color: colors.muted},
    emptyTitle: {marginTop: 4, fontSize: 15, fontWeight: '500', color: colors.ink},
    footer: {paddingHorizontal: 16, paddingTop: 10, backgroundColor: colors.background},
  })
