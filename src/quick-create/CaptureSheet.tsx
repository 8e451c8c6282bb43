import CircleQuestion from 'lucide-react-native/icons/circle-question-mark'
import {type ComponentRef, useEffect, useEffectEvent, useReducer, useRef, useState} from 'react'
import {type LayoutChangeEvent, type ScrollView, StyleSheet, View} from 'react-native'
import {useAiConsent} from '@/auth/consent/context'
import {useDataSelector} from '@/data/context'
import {confirmUnsavedChangesThen} from '@/editors/confirmUnsavedChangesThen'
import {askToDiscard} from '@/editors/askToDiscard'
import {useRestoredDraft, useDraftPersistence} from '@/editors/draftPersistence'
import {useUnsavedChangesGuard} from '@/editors/useUnsavedChangesGuard'
import {useFlushSpeech} from '@/editors/useFlushSpeech'
import {useCanRecordManually} from '@/meetings/recording/manualRequests'
import type {QuickCreateFlow} from '@/onboarding/CreateFlowsProvider'
import {analytics} from '@/platform/analytics/analytics'
import {Sheet} from '@/ui/Sheet'
import {Text} from '@/ui/Text'
import type {ThemePalette} from '@/ui/theme/palettes'
import {useColors, useThemedStyles} from '@/ui/theme/ThemeProvider'
import type {DraftKind} from '@/voice/capture/drafts'
import {CaptureHeader} from './CaptureHeader'
import {quickCreateCopy} from './copy'
import {DraftEditors, type EditedDraft} from './DraftEditors'
import {
  type DetectedDraft,
  type DetectedDrafts,
  draftsReducer,
  getUncreatedDrafts,
  NO_DRAFTS,
} from './detectedDrafts'
import {DraftSections} from './DraftSections'
import {ImproveSwitch} from './ImproveSwitch'
import {ManualCreate} from './ManualCreate'
import {ManualEditors} from './ManualEditors'
import {NoteDraftEditor} from './NoteDraftEditor'
import {
  type CaptureSession,
  CreateByVoiceButton,
  QuickCreateVoiceCapture,
} from './QuickCreateVoiceCapture'
import {useCreateSelectedDrafts} from './useCreateSelectedDrafts'
import {useOnRouteChange} from './useOnRouteChange'

interface CaptureSheetProps {
  flow: QuickCreateFlow
  visible: boolean
  /** Starts recording immediately, after the user has just consented to voice input. */
  listensAtOnce: boolean
  onClose: () => void
  onNeedsVoiceConsent: () => void
  onCreateNote: () => void
  onRecordMeeting: () => void
  onDismiss: () => void
  onSaved: (count: number) => void
}

const ignore = () => {}

/** Storage key of the drafts, which are restored after the app was terminated. */
const DRAFT_STORAGE_KEY = 'spoken-drafts'

const toDrafts = <Draft,>(list: readonly DetectedDraft<Draft>[]) => list.map(({draft}) => draft)

/** Content of the quick create sheet. Remounted each time it opens. */
export function CaptureSheet({
  flow,
  visible,
  listensAtOnce,
  onClose,
  onNeedsVoiceConsent,
  onCreateNote,
  onRecordMeeting,
  onDismiss,
  onSaved,
}: CaptureSheetProps) {
  const styles = useThemedStyles(sheetStyles)
  const colors = useColors()
  const {hasVoiceConsent} = useAiConsent()
  const workspaces = useDataSelector(data => data.workspaces)
  const agents = useDataSelector(data => data.aiAgents)
  const loadAccountAiAgents = useDataSelector(data => data.loadAccountAiAgents)

  const [drafts, change] = useReducer(
    draftsReducer,
    useRestoredDraft<DetectedDrafts>(DRAFT_STORAGE_KEY) ?? NO_DRAFTS,
  )
  const {tasks, events, notes, clarification} = drafts
  const detected = [...tasks, ...events, ...notes]
  useDraftPersistence(visible ? DRAFT_STORAGE_KEY : null, () =>
    detected.length > 0 ? getUncreatedDrafts(drafts) : null,
  )
  const session = useRef<CaptureSession | null>(null)
  /** Whether there are drafts, or speech that may still become drafts. */
  const hasWork = () =>
    visible && (detected.length > 0 || (session.current?.hasPendingSpeech() ?? false))
  useUnsavedChangesGuard(hasWork)
  /** Every way to close the sheet discards the drafts, so ask first. */
  const confirmDiscardThen = (go: () => void) => (hasWork() ? askToDiscard(go) : go())
  const [isListening, setListening] = useState(listensAtOnce)
  const [improveWithAi, setImproveWithAi] = useState(true)
  const [manualMode, setManualMode] = useState<DraftKind | null>(null)
  const [editing, setEditing] = useState<EditedDraft | null>(null)
  // A voice command may have removed the edited draft.
  const edited = visible && detected.some(({key}) => key === editing?.key) ? editing : null
  const endEditing = () => setEditing(null)

  const {isCreating, canApprove, approveAll} = useCreateSelectedDrafts({
    drafts,
    change,
    onBegin: () => {
      setListening(false)
      void session.current?.cancelRecording()
    },
    onSaved,
    onDone: onClose,
  })
  // The last words may not have become a draft yet.
  const flushSpeech = () => session.current?.flushSpeech() ?? null
  const {isWaiting, runAfterSpeech} = useFlushSpeech(Number(visible), flushSpeech, approveAll)
  const isBusy = isCreating || isWaiting

  // The new screen would open behind this sheet.
  useOnRouteChange(() => {
    if (visible && !isCreating) confirmUnsavedChangesThen(true, onClose)
  })

  const canRecordMeetings = useCanRecordManually()
  // Starts hidden, so that the opening animation runs.
  const [isReady, setReady] = useState(false)
  useEffect(() => setReady(true), [])
  useEffect(() => {
    // Without the list of agents, voice input can't assign tasks to them.
    loadAccountAiAgents().catch(ignore)
  }, [loadAccountAiAgents])

  const openManualCreate = (mode: DraftKind) => {
    analytics.capture('quick create mode selected', {mode})
    if (mode === 'note') confirmDiscardThen(onCreateNote)
    else setManualMode(mode)
  }
  const openFlow = useEffectEvent((wanted: QuickCreateFlow) => {
    if (wanted !== 'capture') openManualCreate(wanted)
  })
  useEffect(() => {
    if (visible) openFlow(flow)
  }, [visible, flow])

  const body = useRef<ComponentRef<typeof ScrollView>>(null)
  useEffect(() => {
    if (clarification !== null) body.current?.scrollToEnd()
  }, [clarification])
  const shownCount = useRef(0)
  /** Scrolls so that the recording buttons stay visible below new drafts. */
  const showMicrophone = ({nativeEvent}: LayoutChangeEvent) => {
    // Keep the scroll position when a draft was edited or removed.
    const isNew = detected.length > shownCount.current
    shownCount.current = detected.length
    if (!isNew) return
    const end = nativeEvent.layout.y + nativeEvent.layout.height + GAP
    body.current?.getNativeScrollRef()?.measureInWindow((_x, _y, _width, height) => {
      body.current?.scrollTo({y: Math.max(0, end - height)})
    })
  }

  const recordMeeting = () => {
    analytics.capture('call recording requested', {source: 'quick_create'})
    confirmDiscardThen(onRecordMeeting)
  }
  const createByVoice = () => {
    analytics.capture('smart capture started', {source: 'quick_create'})
    if (hasVoiceConsent) setListening(true)
    else confirmDiscardThen(onNeedsVoiceConsent)
  }

  return (
    <>
      <Sheet
        visible={visible && isReady}
        title={quickCreateCopy.title}
        // Creating can still fail, and closing the sheet would lose the drafts.
        onClose={isCreating ? ignore : () => confirmDiscardThen(onClose)}
        onDismiss={onDismiss}
        snapPoints={['82%']}
        showHeader={false}
        showHandle={false}
        contentPaddingBottom="compact"
        scrollRef={body}
        header={
          <CaptureHeader
            draftCount={detected.length}
            isBusy={isBusy}
            canApprove={canApprove && !isWaiting}
            onApprove={runAfterSpeech}
          />
        }
        overlay={
          <>
            <ManualEditors mode={visible ? manualMode : null} onClose={() => setManualMode(null)} />
            <DraftEditors
              edited={edited}
              workspaces={workspaces}
              change={change}
              onClose={endEditing}
            />
          </>
        }
      >
        <View style={styles.body}>
          <View style={styles.spoken} onLayout={showMicrophone}>
            <DraftSections
              drafts={drafts}
              workspaces={workspaces}
              disabled={isBusy}
              change={change}
              onEdit={setEditing}
            />
            {visible && isListening ? (
              <QuickCreateVoiceCapture
                draftContext={{
                  tasks: toDrafts(tasks),
                  events: toDrafts(events),
                  notes: toDrafts(notes),
                  workspaces,
                }}
                improveWithAi={improveWithAi}
                onToolCall={(name, args, {callId}) =>
                  change({type: 'call', call: {name, args, callId}, account: {workspaces, agents}})
                }
                onSessionReady={ready => void (session.current = ready)}
              />
            ) : (
              <CreateByVoiceButton disabled={isBusy} onPress={createByVoice} />
            )}
          </View>
          <ImproveSwitch value={improveWithAi} disabled={isListening} onChange={setImproveWithAi} />
          {clarification !== null && (
            <View role="alert" style={styles.clarification}>
              <CircleQuestion size={18} color={colors.amber} />
              <Text style={styles.clarificationText}>{clarification}</Text>
            </View>
          )}
          <Text style={styles.hint}>{quickCreateCopy.autoDetect}</Text>
          <ManualCreate
            disabled={isBusy}
            onOpen={openManualCreate}
            onRecordMeeting={canRecordMeetings ? recordMeeting : undefined}
          />
        </View>
      </Sheet>
      <NoteDraftEditor
        edited={edited?.kind === 'note' ? edited : null}
        change={change}
        onClose={endEditing}
      />
    </>
  )
}

const GAP = 14

const sheetStyles = (colors: ThemePalette) =>
  StyleSheet.create({
    body: {paddingTop: 6, gap: GAP},
    spoken: {gap: GAP},
    clarification: {
      padding: 12,
      borderRadius: 14,
      flexDirection: 'row',
      gap: 10,
      backgroundColor: colors.amberSoft,
    },
    clarificationText: {flex: 1, minWidth: 0, fontSize: 14, lineHeight: 20, color: colors.ink},
    hint: {
      fontSize: 11,
      fontWeight: '500',
      textAlign: 'center',
      textTransform: 'uppercase',
      letterSpacing: 0.4,
      color: colors.muted,
    },
  })
