import {useRouter} from 'expo-router'
import {useState} from 'react'
import {type LayoutRectangle, StyleSheet, View} from 'react-native'
import {useSafeAreaInsets} from 'react-native-safe-area-context'
import {useAuth} from '@/auth/AuthProvider'
import {useDataSelector} from '@/data/context'
import {UndoDeleteToast} from '@/data/sheets/UndoDeleteToast'
import {SyncStatusBadge} from '@/tasks/SyncStatusBadge'
import {BottomSheet} from '@/ui/BottomSheet'
import {useColors} from '@/ui/theme/ThemeProvider'
import {lazyComponent} from '@/ui/lazyComponent'
import {CollaborationJoinPanel} from './access/CollaborationJoinPanel'
import {NoteAI, NoteAIOrganizeLoader} from './ai/NoteAI'
import {type NoteAIModel, useNoteAI} from './ai/useNoteAI'
import {noteEditorCopy} from './copy'
import {EditorWebView} from './kit/EditorWebView'
import {noteHeaderParticipants} from './participants/participants'
import {AudioActionsMenu} from './sheet/AudioActionsMenu'
import {SheetHeader} from './sheet/SheetHeader'
import {MeetingCard, SaveErrorRow, StatusRow, WorkspaceChip} from './sheet/StatusRows'
import {getStatusLine} from './sheet/statusLine'
import {TitleField} from './sheet/TitleField'
import {type OpenNoteModel, useOpenNote} from './sheet/useOpenNote'
import {type OpenedNote, useRestoredNote} from './sheet/useRestoredNote'
import type {NoteEditorSheetProps} from './sheetProps'
import {NoteBlocksToolbar, TOOLBAR_HEIGHT} from './toolbar/NoteBlocksToolbar'

const NoteSharingSheet = lazyComponent(
  () => import('./sharing/NoteSharingSheet'),
  'NoteSharingSheet',
)

/** The sheet that shows and edits one note. */
export const NoteEditorSheet = (props: NoteEditorSheetProps) => (
  <RestoredNote key={props.note.id} {...props} />
)

function RestoredNote(props: NoteEditorSheetProps) {
  const opened = useRestoredNote(props)
  return opened && <OpenNote {...props} opened={opened} />
}

const SNAP_POINTS = ['52%', '100%']

function OpenNote({opened, ...props}: NoteEditorSheetProps & {opened: OpenedNote}) {
  const model = useOpenNote(props, opened)
  const {accept, reject} = model.access
  const [isSharing, setSharing] = useState(false)
  const ai = useNoteAI(model, props.onOpenNotesAISearch)
  return (
    <>
      <NoteSheet
        model={model}
        ai={ai}
        workspace={props.workspace}
        onShare={() => setSharing(true)}
      />
      <NoteAI note={model.note} model={ai} />
      {!model.isDraft && (
        <NoteSharingSheet
          visible={isSharing}
          note={model.note}
          onClose={() => setSharing(false)}
          onAccessLoaded={accept}
          onAccessChanged={accept}
          onAccessFailed={reject}
        />
      )}
    </>
  )
}

interface RowsProps {
  model: OpenNoteModel
  workspace: NoteEditorSheetProps['workspace']
}

interface NoteSheetProps extends RowsProps {
  ai: NoteAIModel
  onShare: () => void
}

function NoteSheet({model, ai, workspace, onShare}: NoteSheetProps) {
  const {menu, closeMenu, deleteAudio, removed, undoDelete} = model.media
  const bottomInset = Math.max(useSafeAreaInsets().bottom, 6)
  const [body, setBody] = useState<LayoutRectangle | null>(null)
  /** Height of the toolbar's panels, which cover the end of the text. */
  const [obstruction, setObstruction] = useState(0)
  const [frame, setFrame] = useState<LayoutRectangle | null>(null)
  // An unfinished recording or upload keeps the toolbar open while the note is read-only, for example after a
  // disconnect.
  const hasToolbar = model.canEdit || model.unfinished !== null
  return (
    <BottomSheet
      visible={model.sheet.isShown}
      onClose={model.close}
      onCloseRequest={model.close}
      onDismissed={model.sheet.onDismissed}
      title={model.written.title || noteEditorCopy.untitled}
      snapPoints={SNAP_POINTS}
      startIndex={1}
      handle={null}
      keyboardBehavior="fillParent"
      backdropOpacity={0.18}
    >
      <View style={[styles.fill, {paddingBottom: bottomInset}]}>
        <Header model={model} workspace={workspace} onShare={onShare} />
        <View onLayout={({nativeEvent}) => setBody(nativeEvent.layout)} style={styles.fill}>
          <Rows model={model} workspace={workspace} />
          <View
            onLayout={({nativeEvent}) => setFrame(nativeEvent.layout)}
            style={[styles.page, hasToolbar && {marginBottom: TOOLBAR_HEIGHT + obstruction}]}
          >
            <EditorWebView page={model.page} />
          </View>
        </View>
        {hasToolbar && (
          <View style={[styles.toolbar, {bottom: bottomInset}]}>
            <NoteBlocksToolbar
              editor={model.editor}
              noteId={model.note.id}
              canEdit={model.canWrite}
              onInserted={model.keepWritten}
              onFinishRecording={model.setRecordingInsertion}
              onObstructionHeightChange={setObstruction}
              onUnfinishedChange={model.setUnfinished}
              onRequestImage={model.media.requestImage}
              onOpenAI={() => {
                closeMenu()
                ai.toggleMenu()
              }}
              isAIOpen={ai.open !== null || ai.isOrganizing}
              isAIBusy={ai.isOrganizing}
            />
          </View>
        )}
        {menu && (
          <AudioActionsMenu
            anchor={{rect: menu.rect, body, page: frame, bottomInset}}
            onDelete={() => deleteAudio(menu.id)}
            onClose={closeMenu}
          />
        )}
        {removed && (
          <UndoDeleteToast
            id={removed.token}
            message={noteEditorCopy.audioDeleted}
            onUndo={undoDelete}
          />
        )}
        {ai.isOrganizing && (
          // Doesn't cover the header, so that the back button can still be pressed.
          <View style={[styles.cover, {top: body?.y}]}>
            <NoteAIOrganizeLoader />
          </View>
        )}
      </View>
    </BottomSheet>
  )
}

function Header({model, workspace, onShare}: RowsProps & {onShare: () => void}) {
  const {amber} = useColors()
  const userId = useAuth().user?.id
  return (
    <SheetHeader
      note={model.note}
      isDraft={model.isDraft}
      canEdit={model.canEdit}
      canDelete={model.canDelete}
      pinned={model.written.pinned}
      color={workspace?.color || amber}
      members={noteHeaderParticipants(model.access.state.access?.members ?? [], userId)}
      onlineUserIds={model.page.onlineUserIds}
      onBack={model.close}
      onShare={onShare}
      onPin={model.togglePinned}
      onCreate={model.create}
      onDelete={model.remove}
    />
  )
}

/** The rows between the header and the text. */
function Rows({model, workspace}: RowsProps) {
  const {note, access, editor, page, written} = model
  const router = useRouter()
  const event = useDataSelector(data =>
    note.eventId ? data.events.find(({id}) => id === note.eventId) : undefined,
  )
  return (
    <>
      {workspace && <WorkspaceChip workspace={workspace} />}
      <TitleField
        title={written.title}
        canEdit={model.canWrite}
        onChange={model.rename}
        onFocusChange={editor.setAppFieldFocused}
        onSubmit={editor.focus}
      />
      <StatusRow
        line={getStatusLine({
          isDraft: model.isDraft,
          isOwner: model.isOwner,
          access: access.state,
          role: access.role,
          hasEditorFailed: page.hasFailed,
          isCollaborative: model.isLive,
          collaborationStatus: page.collaborationStatus,
        })}
        onRetry={() => void access.refresh()}
      />
      <CollaborationJoinPanel
        isPending={model.isJoinPending}
        collaborationJoin={model.collaborationJoin}
      />
      {written.saveStatus === 'error' && <SaveErrorRow />}
      {note.sync?.status === 'conflict' && (
        <View style={styles.conflict}>
          <SyncStatusBadge sync={note.sync} onPress={() => void model.compareVersions()} />
        </View>
      )}
      {event && (
        <MeetingCard
          event={event}
          onPress={() => {
            model.close()
            requestAnimationFrame(() =>
              router.push(`/calendar?openEventId=${encodeURIComponent(event.id)}`),
            )
          }}
        />
      )}
    </>
  )
}

const styles = StyleSheet.create({
  fill: {flex: 1},
  cover: {...StyleSheet.absoluteFill},
  conflict: {marginHorizontal: 20, marginTop: 6},
  toolbar: {...StyleSheet.absoluteFill, pointerEvents: 'box-none'},
  // Leaves the sheet's border visible.
  page: {flex: 1, marginTop: 8, marginHorizontal: StyleSheet.hairlineWidth},
})
