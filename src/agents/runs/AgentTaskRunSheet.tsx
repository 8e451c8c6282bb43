import {BottomSheetScrollView, type BottomSheetScrollViewMethods} from '@gorhom/bottom-sheet'
import {useRef} from 'react'
import {StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {AgentAssigneeAvatar} from '@/people/AgentAvatar'
import {BottomSheet} from '@/ui/BottomSheet'
import {Button} from '@/ui/kit/Button'
import {TruncatedText} from '@/ui/TruncatedText'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import {taskRunCopy} from './copy'
import {
  CancelledPanel,
  CompletedPanel,
  FailedPanel,
  MissingRequestPanel,
  OpenResultButton,
} from './RunPanels'
import {RunStrip, RunTimeline} from './RunStages'
import {SendAnswerFooter, TaskRunAnswerForm} from './TaskRunAnswerForm'
import {isTaskRunCancelling} from './taskRunPresentation'
import {type AgentTaskRunSheetProps, deriveRunState, useRunSheet} from './useRunSheet'

const SNAP_POINTS = ['80%']

/** Shows an agent's run on a task: its progress, its questions and its result. */
export function AgentTaskRunSheet(props: AgentTaskRunSheetProps) {
  const model = useRunSheet(props)
  const {visible, task, run, onClose} = props
  const {request} = deriveRunState(run)
  const {canSend, isBusy, error, send} = model
  const themed = useThemedStyles(sheetStyles)
  return (
    <BottomSheet visible={visible} title={task.title} snapPoints={SNAP_POINTS} onClose={onClose}>
      <TruncatedText accessibilityRole="header" numberOfLines={2} style={themed.title}>
        {task.title}
      </TruncatedText>
      <RunContent key={request?.id} {...props} model={model} />
      {request && (
        <SendAnswerFooter canSend={canSend} isBusy={isBusy} error={error} onSend={send} />
      )}
    </BottomSheet>
  )
}

interface RunContentProps extends AgentTaskRunSheetProps {
  model: ReturnType<typeof useRunSheet>
}

function RunContent({task, run, agent, onOpenResult, model}: RunContentProps) {
  const themed = useThemedStyles(sheetStyles)
  const {rose} = useColors()
  const {bottom} = useSafeAreaInsets()
  const {status, isWaiting, isOver, request, isRequestMissing, ...result} = deriveRunState(run)
  const {isBusy} = model
  const agentName = agent?.name ?? task.assigneeAgent?.name ?? ''
  const openResult = result.hasResult && (
    <OpenResultButton
      onPress={() => onOpenResult({noteId: result.resultNoteId, url: run.resultUrl})}
    />
  )
  const scroll = useRef<BottomSheetScrollViewMethods>(null)
  // The outcome is below all stages, so scroll to the end when the run is over.
  const showEnd = () => {
    if (isOver) scroll.current?.scrollToEnd({animated: false})
  }
  return (
    <BottomSheetScrollView
      ref={scroll}
      style={styles.scroll}
      onContentSizeChange={showEnd}
      contentContainerStyle={[
        styles.content,
        {paddingBottom: request ? 16 : Math.max(bottom, 16) + 16},
      ]}
      showsVerticalScrollIndicator={false}
      keyboardDismissMode="interactive"
      keyboardShouldPersistTaps="handled"
    >
      <View style={styles.agent}>
        <AgentAssigneeAvatar agent={agent} size={28} />
        <TruncatedText numberOfLines={1} style={themed.agentName}>
          {isOver ? agentName : taskRunCopy.agentWorking(agentName)}
        </TruncatedText>
      </View>
      {isWaiting ? <RunStrip run={run} /> : <RunTimeline run={run} />}
      {isRequestMissing && (
        <MissingRequestPanel
          run={run}
          isRefreshing={model.isRefreshing}
          onRefresh={() => void model.refresh()}
        />
      )}
      {status !== 'COMPLETED' && openResult}
      {request && (
        <TaskRunAnswerForm
          run={run}
          request={request}
          draft={model.draft}
          onChange={model.editDraft}
          reportSpeech={model.reportSpeech}
          isBusy={isBusy}
        />
      )}
      {status === 'COMPLETED' && <CompletedPanel>{openResult}</CompletedPanel>}
      {status === 'CANCELLED' && (
        <CancelledPanel run={run} isBusy={isBusy} onRestart={model.restart} />
      )}
      {status === 'FAILED' && (
        <FailedPanel
          hasFailedAgain={model.error !== null}
          isBusy={isBusy}
          onRestart={model.restart}
        />
      )}
      {!isOver && !isTaskRunCancelling(run) && (
        <Button
          tone="plain"
          label={taskRunCopy.cancelRun}
          ink={rose}
          disabled={isBusy}
          hitSlop={8}
          onPress={model.askToCancel}
          style={styles.cancel}
          labelStyle={styles.cancelLabel}
        />
      )}
    </BottomSheetScrollView>
  )
}

const styles = StyleSheet.create({
  scroll: {flex: 1},
  content: {paddingHorizontal: 16, paddingTop: 4, gap: 14},
  agent: {flexDirection: 'row', alignItems: 'center', gap: 9},
  cancel: {alignSelf: 'center', minHeight: 36},
  cancelLabel: {fontWeight: '500'},
})

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    title: {
      marginHorizontal: 16,
      // A margin instead of padding, because browsers show the truncated next line in the padding.
      marginBottom: 12,
      fontSize: 20,
      lineHeight: 26,
      fontWeight: '600',
      color: colors.ink,
    },
    agentName: {flex: 1, minWidth: 0, fontSize: 14, fontWeight: '500', color: colors.text},
  })
