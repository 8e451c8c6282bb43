import List from 'lucide-react-native/icons/list'
import Mic from 'lucide-react-native/icons/mic'
import Redo2 from 'lucide-react-native/icons/redo-2'
import Undo2 from 'lucide-react-native/icons/undo-2'
import {useEffect, useState, useSyncExternalStore} from 'react'
import {Pressable, ScrollView, StyleSheet, useWindowDimensions, View} from 'react-native'
import {useBeforeUnloadPrompt} from '@/editors/useUnsavedChangesGuard'
import {miscCopy} from '@/i18n/miscCopy'
import {useKeepAwake} from '@/platform/keepAwake'
import {AIIcon} from '@/ui/marks/AIIcon'
import {Text} from '@/ui/Text'
import {useColors} from '@/ui/theme/ThemeProvider'
import {useBackKey} from '@/ui/useBackKey'
import {useLatestCallback} from '@/ui/useLatestCallback'
import type {EditorHandle} from '../kit/types'
import {MenuButton, ToolbarButton} from './buttons'
import type {PendingInsertion} from './copy'
import {isMenuActive, type MenuFlow, type MenuName} from './menus'
import {StatusPanel, VoicePanel} from './panels'
import {ToolbarMenu} from './ToolbarMenu'
import {useFileInsertion, useImageInsertion, useVoiceNote} from './useInsertions'

interface NoteBlocksToolbarProps {
  editor: EditorHandle
  noteId: string
  /** If false, only the panels of running recordings and uploads are shown. */
  canEdit: boolean
  /**
   * Called when a recording was inserted into the editor page. Resolves once the note is persisted outside the page.
   */
  onInserted: () => Promise<void>
  /**
   * Called when the user finishes a recording. `insertion` resolves when it is in the note or the upload has failed.
   */
  onFinishRecording: (insertion: Promise<void>) => void
  /** Called with the height of the progress panels, which cover the end of the text. */
  onObstructionHeightChange?: (height: number) => void
  /** Called when a recording or upload starts that isn't in the note yet, and with null when it ends. */
  onUnfinishedChange: (unfinished: PendingInsertion | null) => void
  /** If undefined, there is no AI button. */
  onOpenAI?: () => void
  /** Lets the user select an image. Rejects if it couldn't be inserted. */
  onRequestImage?: () => Promise<unknown>
  isAIOpen?: boolean
  isAIBusy?: boolean
}

/** Includes the space around the buttons. */
export const TOOLBAR_HEIGHT = 74
const COMPACT_WIDTH = 360

const OPENERS = [
  {menu: 'heading', label: 'Headings', face: 'H'},
  {menu: 'list', label: 'Lists', face: null},
  {menu: 'insert', label: 'Insert', face: '+'},
  {menu: 'format', label: 'Format', face: 'Aa'},
] as const

/** The toolbar at the bottom of the note sheet, with its menus and panels above it. */
export function NoteBlocksToolbar({
  editor,
  noteId,
  canEdit,
  onInserted,
  onFinishRecording,
  onObstructionHeightChange,
  onUnfinishedChange,
  onOpenAI,
  onRequestImage,
  isAIOpen = false,
  isAIBusy = false,
}: NoteBlocksToolbarProps) {
  const colors = useColors()
  const isCompact = useWindowDimensions().width < COMPACT_WIDTH
  const state = useSyncExternalStore(editor.subscribe, editor.getState)
  const [menu, setMenu] = useState<MenuName | null>(null)
  const [isLinkShown, setLinkShown] = useState(false)
  const close = () => {
    setMenu(null)
    setLinkShown(false)
  }
  useBackKey(canEdit && menu !== null, close)

  const image = useImageInsertion(onRequestImage)
  const file = useFileInsertion(editor)
  const note = useVoiceNote({
    editor,
    noteId,
    canEdit: canEdit && state.isEditable,
    onInserted,
    onFinish: onFinishRecording,
  })
  useKeepAwake('tandeo-note-audio-workflow', note.isBusy || file.step !== null)
  const reportObstruction = useLatestCallback((height: number) =>
    onObstructionHeightChange?.(Math.max(0, Math.ceil(height))),
  )
  useEffect(() => () => reportObstruction(0), [reportObstruction])

  const isLostOnClose = (note.isFinishing || note.canRetry) && !note.canCloseNote
  const hasRecording = note.voice.isRecording || isLostOnClose
  const hasFile = file.step !== null || image.isRunning
  const unfinished = hasRecording ? 'recording' : hasFile ? 'file' : null
  const reportUnfinished = useLatestCallback(onUnfinishedChange)
  useEffect(() => {
    reportUnfinished(unfinished)
    return () => reportUnfinished(null)
  }, [unfinished, reportUnfinished])

  // Recordings survive a reload, picked files don't.
  useBeforeUnloadPrompt(() => hasFile)

  const flows: Record<MenuFlow, () => void> = {
    link: () => setLinkShown(true),
    image() {
      if (!image.isRunning && onRequestImage) close()
      void image.insert()
    },
    audio: () => insertFile('audio'),
    video: () => insertFile('video'),
  }
  function insertFile(kind: 'audio' | 'video') {
    if (!file.step) close()
    void file.insert(kind)
  }
  const steps: Partial<Record<MenuFlow, string>> = {
    ...(image.isRunning && {image: miscCopy.blocks.uploadingImage}),
    ...(file.step && {[file.step.kind]: miscCopy.blocks.processingFile}),
  }

  const {voice} = note
  const isRecordingShown = voice.isRecording || voice.state === 'connecting' || note.canRetry
  const voiceError = note.error ?? voice.error
  return (
    <View style={styles.layer}>
      {canEdit && menu && (
        <ToolbarMenu
          key={menu}
          name={menu}
          editor={editor}
          state={state}
          isLinkShown={isLinkShown}
          steps={steps}
          onFlow={flow => flows[flow]()}
          onClose={close}
        />
      )}
      <View
        onLayout={({nativeEvent}) => reportObstruction(nativeEvent.layout.height)}
        style={styles.statuses}
      >
        <StatusPanel
          kind="image"
          step={image.isRunning ? miscCopy.blocks.uploadingImage : null}
          error={image.error}
          onClose={image.closeError}
        />
        <StatusPanel
          kind="file"
          step={file.step?.text ?? null}
          error={file.error}
          onClose={file.closeError}
        />
      </View>
      {(note.isBusy || note.canRetry || voiceError !== null) && (
        <VoicePanel
          error={voiceError}
          isRecordingShown={isRecordingShown}
          canFinish={canEdit && (voice.isRecording || note.canRetry) && !note.isFinishing}
          canCancel={!note.isFinishing}
          seconds={note.restoredSeconds ?? voice.recordingSeconds}
          bars={voice.bars}
          transcript={note.dictation || voice.lastTranscript}
          onCancel={note.cancel}
          onFinish={note.finish}
        />
      )}
      <View style={[styles.row, !canEdit && styles.absent]}>
        {onOpenAI && (
          <Pressable
            accessibilityRole="button"
            accessibilityLabel={miscCopy.blocks.ai}
            aria-expanded={isAIOpen}
            disabled={isAIBusy}
            hitSlop={8}
            onPress={() => {
              close()
              onOpenAI()
            }}
            style={[
              styles.round,
              isAIOpen && {backgroundColor: colors.cream},
              isAIBusy && styles.disabled,
            ]}
          >
            <AIIcon size={30} />
          </Pressable>
        )}
        <ToolbarButton label="Undo" muted={!state.isReady || !state.canUndo} onPress={editor.undo}>
          <Undo2 size={19} color={colors.ink} />
        </ToolbarButton>
        <ToolbarButton label="Redo" muted={!state.isReady || !state.canRedo} onPress={editor.redo}>
          <Redo2 size={19} color={colors.ink} />
        </ToolbarButton>
        <ScrollView
          horizontal
          showsHorizontalScrollIndicator={false}
          keyboardShouldPersistTaps="always"
          style={styles.strip}
          contentContainerStyle={[styles.openers, isCompact && styles.compactOpeners]}
        >
          {OPENERS.map(({menu: name, label, face}) => (
            <MenuButton
              key={name}
              label={label}
              active={isMenuActive[name](state)}
              open={menu === name}
              compact={isCompact}
              onPress={() => {
                setLinkShown(false)
                setMenu(menu === name ? null : name)
              }}
            >
              {face ? (
                <Text style={[styles.face, {color: colors.ink}]}>{face}</Text>
              ) : (
                <List size={18} color={colors.ink} />
              )}
            </MenuButton>
          ))}
        </ScrollView>
        <Pressable
          accessibilityRole="button"
          accessibilityLabel={miscCopy.blocks.audioRecording}
          disabled={!note.canStart}
          hitSlop={8}
          onPress={() => {
            close()
            note.start()
          }}
          style={[
            styles.round,
            {backgroundColor: colors.selectedFill},
            !note.canStart && styles.disabled,
          ]}
        >
          <Mic size={19} color={colors.selectedInk} />
        </Pressable>
      </View>
    </View>
  )
}

const styles = StyleSheet.create({
  layer: {
    ...StyleSheet.absoluteFill,
    pointerEvents: 'box-none',
    justifyContent: 'flex-end',
    paddingHorizontal: 12,
  },
  statuses: {pointerEvents: 'box-none', gap: 6},
  row: {
    height: TOOLBAR_HEIGHT,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 2,
  },
  absent: {display: 'none'},
  round: {
    width: 40,
    height: 40,
    borderRadius: 20,
    alignItems: 'center',
    justifyContent: 'center',
  },
  disabled: {opacity: 0.4},
  strip: {flex: 1},
  openers: {flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: 3},
  compactOpeners: {gap: 1},
  face: {fontSize: 15, fontWeight: '600'},
})
