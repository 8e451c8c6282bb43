import {BottomSheetScrollView} from '@gorhom/bottom-sheet'
import {useEffect, useMemo, useSyncExternalStore} from 'react'
import {StyleSheet, useWindowDimensions, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import type {Note} from '@/data/types'
import {systemClock} from '@/platform/clock'
import {useKeepAwake} from '@/platform/keepAwake'
import {TaskCardOverlayProvider} from '@/tasks/card/TaskCardOverlayProvider'
import {TaskListCard} from '@/tasks/card/TaskListCard'
import {BottomSheet} from '@/ui/BottomSheet'
import {PrimaryButton} from '@/ui/kit/PrimaryButton'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {noteAiCopy} from '../copy'
import {EmptyState, RunningState} from '../panels'
import {useRunToken} from '../useRunToken'
import {toCardTask} from './drafts'
import {createTaskExtraction} from './extraction'

interface NoteAITasksSheetProps {
  note: Pick<Note, 'id' | 'workspaceId' | 'workspace'>
  visible: boolean
  runToken?: number
  /** Saves and syncs the latest edits, because AI reads the service's version of the note. */
  sendNote: () => Promise<unknown>
  onClose: () => void
}

function useTaskExtraction({note, visible, runToken, sendNote, onClose}: NoteAITasksSheetProps) {
  const {apiFetch} = useAuth()
  const createTask = useDataSelector(data => data.createTask)
  const callbacks = useLatestFunctions({getNote: () => note, sendNote, createTask, close: onClose})
  const extraction = useMemo(
    () => createTaskExtraction({...callbacks, clock: systemClock, apiFetch}),
    [callbacks, apiFetch],
  )
  useEffect(() => {
    if (visible) return extraction.cancelClosing
    return undefined
  }, [extraction, visible])
  const state = useSyncExternalStore(extraction.subscribe, extraction.get, extraction.get)
  const isDue = useRunToken(visible, runToken, () => void extraction.extract())
  const isExtracting = state.isExtracting || isDue
  useKeepAwake('tandeo-note-task-extraction', visible && isExtracting)
  return {...state, isExtracting, extraction}
}

type TasksModel = ReturnType<typeof useTaskExtraction>

const HEAD_HEIGHT = 176
const CARD_HEIGHT = 82

/** Shows the tasks that AI has found in a note, and creates the selected ones. */
export function NoteAITasksSheet(props: NoteAITasksSheetProps) {
  const {visible, onClose} = props
  const themed = useThemedStyles(sheetStyles)
  const model = useTaskExtraction(props)
  const {height} = useWindowDimensions()
  const contentHeight = Math.max(240, HEAD_HEIGHT + CARD_HEIGHT * model.drafts.length)
  const sheetHeight = Math.min(Math.round(height * 0.8), contentHeight)
  const snapPoints = useMemo(() => [sheetHeight], [sheetHeight])
  return (
    <BottomSheet
      visible={visible}
      locked={model.isCreating}
      title={noteAiCopy.tasksSheetTitle}
      backdropLabel={noteAiCopy.closeTasksSheet}
      snapPoints={snapPoints}
      handleIndicatorStyle={styles.handle}
      testID="note-ai-tasks"
      onClose={onClose}
    >
      <View testID="note-ai-tasks-sheet" style={styles.sheet}>
        <View testID="note-ai-tasks-header" style={styles.header}>
          <Text accessibilityRole="header" style={themed.title}>
            {noteAiCopy.tasksSheetTitle}
          </Text>
        </View>
        <BottomSheetScrollView
          testID="note-ai-tasks-scroll"
          showsVerticalScrollIndicator={false}
          contentContainerStyle={styles.content}
        >
          <Body model={model} />
        </BottomSheetScrollView>
        <Footer model={model} onClose={onClose} />
      </View>
    </BottomSheet>
  )
}

const ignore = () => {}

function Body({model}: {model: TasksModel}) {
  const themed = useThemedStyles(sheetStyles)
  const workspaces = useDataSelector(data => data.workspaces)
  const {isExtracting, isCreating, drafts, selectedIds, outcome, message, extraction} = model
  if (isExtracting) return <RunningState text={noteAiCopy.searchingTasks} />
  if (outcome?.kind === 'complete') return null
  if (drafts.length === 0) {
    return (
      <EmptyState title={noteAiCopy.noTasksTitle} text={message || noteAiCopy.noTasksDescription} />
    )
  }
  return (
    <>
      {message !== '' && (
        <Text aria-live="polite" style={themed.message}>
          {message}
        </Text>
      )}
      <TaskCardOverlayProvider>
        <View style={[styles.cards, isCreating && styles.busy]}>
          {drafts.map(draft => (
            <TaskListCard
              key={draft.id}
              task={toCardTask(draft, workspaces)}
              workspaces={workspaces}
              variant="aiSuggestion"
              readOnly
              allowDateEditing
              showWorkspace={draft.workspaceId !== null}
              aiSuggestionSelected={selectedIds.has(draft.id)}
              onToggleAiSuggestion={() => extraction.toggle(draft.id)}
              onUpdateTaskDate={(_task, date, hasTime) =>
                extraction.setDate(draft.id, date, hasTime)
              }
              onToggleTask={ignore}
              onDeleteTask={ignore}
              onUpdateTaskWorkspace={ignore}
              onUpdateTaskPriority={ignore}
            />
          ))}
        </View>
      </TaskCardOverlayProvider>
    </>
  )
}

function Footer({model, onClose}: {model: TasksModel; onClose: () => void}) {
  const {bottom} = useSafeAreaInsets()
  const {isExtracting, isCreating, drafts, selectedIds, outcome, extraction} = model
  const isComplete = outcome?.kind === 'complete'
  if (!isComplete && (isExtracting || drafts.length === 0)) return null
  return (
    <View style={[styles.footer, {paddingBottom: Math.max(bottom, 12)}]}>
      {isComplete ? (
        <View aria-live="polite">
          <PrimaryButton
            testID="note-ai-tasks-complete"
            label={noteAiCopy.createdCount(outcome.created)}
            onPress={onClose}
          />
        </View>
      ) : (
        <PrimaryButton
          label={noteAiCopy.createSelected(selectedIds.size)}
          disabled={selectedIds.size === 0}
          loading={isCreating}
          onPress={() => void extraction.createSelected()}
        />
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  handle: {width: 36},
  sheet: {flex: 1},
  header: {paddingHorizontal: 16, paddingBottom: 12},
  content: {paddingHorizontal: 16, paddingBottom: 12},
  cards: {gap: 8},
  busy: {opacity: 0.55, pointerEvents: 'none'},
  footer: {minHeight: 58, paddingTop: 8, paddingHorizontal: 16},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {fontSize: 20, lineHeight: 26, fontWeight: '600', color: colors.ink},
    message: {marginBottom: 10, fontSize: 14, lineHeight: 19, color: colors.rose},
  })
