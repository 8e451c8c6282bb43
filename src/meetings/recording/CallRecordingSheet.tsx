import Check from 'lucide-react-native/icons/check'
import ChevronDown from 'lucide-react-native/icons/chevron-down'
import Mic from 'lucide-react-native/icons/mic'
import TriangleAlert from 'lucide-react-native/icons/triangle-alert'
import {use, useState} from 'react'
import {ActivityIndicator, Pressable, ScrollView, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {LOCK_ACCENT, PillButton} from '@/auth/PillButton'
import type {Workspace} from '@/data/types'
import {WorkspacesPopover} from '@/editors/pickers/WorkspacesPopover'
import {AppLockedContext} from '@/ui/appLockedContext'
import {Button} from '@/ui/kit/Button'
import {ModalWindow} from '@/ui/ModalWindow'
import {TruncatedText} from '@/ui/TruncatedText'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useTapsEnabledAfterChange} from '@/ui/useTapsEnabledAfterChange'
import {useBackKey} from '@/ui/useBackKey'
import {WindowBackdrop} from '@/ui/WindowBackdrop'
import {callRecordingCopy} from './copy'
import type {CallRecorder} from './callRecorder'
import type {CallRecordingState} from './recordingState'
import {getRecordingSheetContent} from './sheetContent'
import {getRecordingTargetWorkspaceId} from './target'

interface CallRecordingSheetProps {
  state: CallRecordingState
  recording: CallRecorder
  workspaces: readonly Workspace[]
  onOpenNote: () => void
}

export function CallRecordingSheet({
  state,
  recording,
  workspaces,
  onOpenNote,
}: CallRecordingSheetProps) {
  const colors = useColors()
  const {bottom} = useSafeAreaInsets()
  const isLocked = use(AppLockedContext)
  const isVisible = state.phase !== 'idle' && state.phase !== 'recording' && !isLocked
  // Keeps its content during the fade-out.
  const [shown, setShown] = useState(state)
  if (isVisible && shown !== state) setShown(state)
  // A new key for each opening: browsers stack modal windows in the order they were created.
  const [opening, setOpening] = useState({count: 0, isOpen: false})
  if (opening.isOpen !== isVisible)
    setOpening({count: opening.count + (isVisible ? 1 : 0), isOpen: isVisible})
  const {icon, title, text, buttons, onBack, onBackdrop} = getRecordingSheetContent(
    isVisible ? state : shown,
    recording,
    onOpenNote,
  )
  const {target, phase} = shown
  const areTapsEnabled = useTapsEnabledAfterChange(phase)
  const asksForWorkspace =
    phase === 'audioSavePrompt' &&
    workspaces.length > 0 &&
    target !== null &&
    !getRecordingTargetWorkspaceId(target)
  const [Icon, tint, fill] = {
    work: [null, LOCK_ACCENT, colors.amberSoft] as const,
    microphone: [Mic, LOCK_ACCENT, colors.amberSoft] as const,
    success: [Check, colors.green, colors.greenSoft] as const,
    failure: [TriangleAlert, colors.rose, colors.roseSoft] as const,
  }[icon]
  return (
    <ModalWindow
      key={opening.count}
      aria-label={title}
      transparent
      animationType="fade"
      visible={isVisible}
      onRequestClose={onBack}
    >
      <View style={styles.window}>
        <WindowBackdrop tint="rgba(0, 0, 0, 0.42)" onPress={onBackdrop} />
        <View
          style={[
            styles.card,
            {backgroundColor: colors.background, paddingBottom: Math.max(bottom, 12)},
          ]}
        >
          <ScrollView
            style={!areTapsEnabled && styles.disabled}
            contentContainerStyle={styles.content}
          >
            <View style={[styles.icon, {backgroundColor: fill}]}>
              {Icon ? <Icon size={28} color={tint} /> : <ActivityIndicator color={tint} />}
            </View>
            <Text accessibilityRole="header" style={[styles.title, {color: colors.ink}]}>
              {title}
            </Text>
            <Text style={[styles.text, {color: colors.muted}]}>{text}</Text>
            {asksForWorkspace && (
              <WorkspaceRow
                workspaces={workspaces}
                chosenId={state.workspaceId}
                onChoose={recording.chooseWorkspace}
              />
            )}
            {buttons.map(({label, kind, onPress}) =>
              kind === 'destructive' ? (
                <Button
                  key={label}
                  tone="plain"
                  ink={colors.rose}
                  label={label}
                  onPress={onPress}
                  labelStyle={styles.destructiveLabel}
                />
              ) : (
                <PillButton
                  key={label}
                  label={label}
                  colors={colors}
                  secondary={kind === 'secondary'}
                  onPress={onPress}
                />
              ),
            )}
          </ScrollView>
        </View>
      </View>
    </ModalWindow>
  )
}

interface WorkspaceRowProps {
  workspaces: readonly Workspace[]
  chosenId: string | null
  onChoose: (id: string | null) => void
}

function WorkspaceRow({workspaces, chosenId, onChoose}: WorkspaceRowProps) {
  const colors = useColors()
  const [isOpen, setOpen] = useState(false)
  const {workspaceQuestion, workspaceNotChosen} = callRecordingCopy
  const chosen = workspaces.find(({id}) => id === chosenId)?.name ?? workspaceNotChosen
  useBackKey(isOpen, () => setOpen(false))
  return (
    <View style={styles.workspace}>
      {isOpen && (
        <WorkspacesPopover
          workspaces={workspaces}
          selectedWorkspaceId={chosenId}
          onChooseWorkspace={workspace => {
            onChoose(workspace?.id ?? null)
            setOpen(false)
          }}
        />
      )}
      <Text style={[styles.question, {color: colors.muted}]}>{workspaceQuestion}</Text>
      <Pressable
        role="button"
        accessibilityLabel={`${workspaceQuestion} ${chosen}`}
        aria-expanded={isOpen}
        onPress={() => setOpen(!isOpen)}
        style={[styles.row, {borderColor: colors.border}]}
      >
        <TruncatedText numberOfLines={1} style={[styles.name, {color: colors.ink}]}>
          {chosen}
        </TruncatedText>
        <ChevronDown size={18} color={colors.muted} />
      </Pressable>
    </View>
  )
}

const styles = StyleSheet.create({
  window: {flex: 1, justifyContent: 'flex-end', alignItems: 'center'},
  card: {
    width: '100%',
    maxWidth: 430,
    maxHeight: '92%',
    borderTopLeftRadius: 28,
    borderTopRightRadius: 28,
  },
  content: {gap: 12, paddingTop: 28, paddingHorizontal: 24, paddingBottom: 8},
  // Also prevents text selection by a double click.
  disabled: {pointerEvents: 'none', userSelect: 'none'},
  icon: {
    width: 64,
    height: 64,
    alignSelf: 'center',
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: 32,
  },
  title: {
    fontFamily: 'PlushTrialMedium',
    fontSize: 21,
    lineHeight: 28,
    textAlign: 'center',
  },
  text: {marginBottom: 8, fontSize: 15, lineHeight: 21, textAlign: 'center'},
  destructiveLabel: {fontSize: 15},
  workspace: {gap: 8, marginBottom: 4},
  question: {fontSize: 13},
  row: {
    minHeight: 46,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 8,
    paddingHorizontal: 14,
    borderWidth: 1,
    borderRadius: 14,
  },
  name: {flex: 1, fontSize: 15},
})
