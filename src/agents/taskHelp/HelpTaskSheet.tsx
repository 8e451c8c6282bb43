import {BottomSheetScrollView, type BottomSheetScrollViewMethods} from '@gorhom/bottom-sheet'
import {useEffect, useRef, useState} from 'react'
import {StyleSheet} from 'react-native'
import type {Task} from '@/data/types'
import {miscCopy} from '@/i18n/miscCopy'
import {BottomSheet, type BottomSheetHandle} from '@/ui/BottomSheet'
import {KEYBOARD_DISMISSAL} from '@/ui/kit/platformProps'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useThemedStyles} from '@/ui/theme/ThemeProvider'
import {getTaskHelpPhase, isTaskHelpPending, isTaskHelpRunActive} from './taskHelpStatus'
import {type TaskHelpModel, useTaskHelp} from './useTaskHelp'
import {HelpFooter} from './views/HelpFooter'
import {CancelledCard, CompletedCard, FailedCard} from './views/HelpOutcome'
import {ContextCard, HelpRail, Loading} from './views/HelpProgress'
import {ReadyResult} from './views/ReadyResult'
import {WaitingInput} from './views/WaitingInput'

interface HelpTaskSheetProps {
  visible: boolean
  task: Task | null
  /** ID of a help run to show. If not set, the task's last run is resumed or a new one starts. */
  resumeRunId?: string | null
  onClose: () => void
}

const SNAP_POINTS = ['80%']

/** Enough time to read that the subtasks were created. */
const CLOSES_AFTER_MS = 1600

/** Lets an AI advise on a task: it asks questions and proposes a plan with subtasks. */
export function HelpTaskSheet({visible, task, resumeRunId = null, onClose}: HelpTaskSheetProps) {
  const styles = useThemedStyles(sheetStyles)
  const sheet = useRef<BottomSheetHandle>(null)
  const model = useTaskHelp({visible, task, resumeRunId})
  const close = () => sheet.current?.close()

  const isDone = visible && model.view.run.status === 'COMPLETED'
  useEffect(() => {
    if (!isDone) return
    const timer = setTimeout(() => sheet.current?.close(), CLOSES_AFTER_MS)
    return () => clearTimeout(timer)
  }, [isDone])

  // Keeps showing the task during the closing animation.
  const [shown, setShown] = useState(task)
  if (task && task !== shown) setShown(task)
  const {title} = miscCopy.helpTask
  return (
    <BottomSheet
      ref={sheet}
      visible={visible && task !== null}
      title={title}
      snapPoints={SNAP_POINTS}
      testID="task-help-sheet"
      onClose={onClose}
    >
      <TruncatedText
        accessibilityRole="header"
        numberOfLines={1}
        testID="task-help-sheet"
        style={styles.title}
      >
        {title}
      </TruncatedText>
      {shown && <HelpContent task={shown} model={model} />}
      <HelpFooter model={model} onClose={close} />
    </BottomSheet>
  )
}

interface HelpContentProps {
  task: Task
  model: TaskHelpModel
}

function HelpContent({task, model}: HelpContentProps) {
  const styles = useThemedStyles(sheetStyles)
  const {help, view, settings, draft, editDraft} = model
  const {run, selection, isSending, isCreating, inputError, createdCount} = view
  const {status, inputRequest} = run
  const {notificationsOff, runsInBackground} = miscCopy.helpTask
  const isPending = isTaskHelpPending(status)
  const scroll = useRef<BottomSheetScrollViewMethods>(null)
  // The error is below the last field.
  const showError = () => {
    if (inputError !== null) scroll.current?.scrollToEnd()
  }
  return (
    <BottomSheetScrollView
      ref={scroll}
      // Remounts for each phase and request, so that the new content starts at the top.
      key={`${getTaskHelpPhase(status)}:${inputRequest?.id}`}
      testID="task-help-scroll"
      style={styles.scroll}
      onContentSizeChange={showError}
      contentContainerStyle={styles.content}
      showsVerticalScrollIndicator={false}
      keyboardDismissMode={KEYBOARD_DISMISSAL}
      keyboardShouldPersistTaps="handled"
    >
      <ContextCard task={task} />
      <HelpRail status={status} />
      {!settings.hasNotificationChannel && isTaskHelpRunActive(status) && (
        <Text testID="task-help-notifications-off" style={styles.hint}>
          {notificationsOff}
        </Text>
      )}
      {isPending && <Loading status={status} message={run.publicMessage} />}
      {isPending && settings.hasNotificationChannel && (
        <Text testID="task-help-background-hint" style={styles.hint}>
          {runsInBackground}
        </Text>
      )}
      {status === 'WAITING_FOR_INPUT' && inputRequest && (
        <WaitingInput
          request={inputRequest}
          draft={draft}
          onChange={editDraft}
          reportSpeech={model.reportSpeech}
          disabled={isSending}
          error={inputError}
        />
      )}
      {(status === 'READY' || status === 'CREATING_SUBTASKS') && (
        <ReadyResult
          run={run}
          selected={new Set(selection)}
          frozen={isCreating || status === 'CREATING_SUBTASKS'}
          onToggle={help.toggleSubtask}
        />
      )}
      {status === 'COMPLETED' && <CompletedCard count={createdCount} />}
      {status === 'FAILED' && <FailedCard message={run.errorMessage} />}
      {status === 'CANCELLED' && <CancelledCard />}
    </BottomSheetScrollView>
  )
}

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      paddingHorizontal: 20,
      paddingBottom: 12,
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      color: colors.ink,
    },
    scroll: {flex: 1},
    content: {paddingHorizontal: 20, paddingTop: 4, paddingBottom: 24, gap: 18},
    hint: {fontSize: 13, lineHeight: 18, textAlign: 'center', color: colors.muted},
  })
