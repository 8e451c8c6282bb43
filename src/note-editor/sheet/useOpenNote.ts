import {use, useEffect, useRef, useState, useSyncExternalStore} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {DataContext, findRecord, useRecord} from '@/data/context'
import {workspaceIdOf} from '@/data/model/recordWorkspace'
import {isNoteOwner, isSharedNote} from '@/data/model/noteProtection'
import {isViewerOf} from '@/data/store/workspacePermissions'
import {showAlert} from '@/platform/alerts'
import {appState} from '@/platform/appState'
import {systemClock} from '@/platform/clock'
import {subscribeToUnload} from '@/platform/unload'
import {pressBackKey} from '@/ui/backKey'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {useLatestFunctions} from '@/ui/useLatestFunctions'
import {useCollaborationJoin} from '../access/useCollaborationJoin'
import {useNoteAccessSession} from '../access/useNoteAccessSession'
import {isDraftNoteId} from '../draftNote'
import {createEditorHandle} from '../kit/editorHandle'
import type {EditorPage} from '../kit/types'
import {useEditorPage} from '../kit/useEditorPage'
import type {NoteEditorSheetProps} from '../sheetProps'
import type {PendingInsertion} from '../toolbar/copy'
import {createNoteCloseHandler, type ConfirmationPrompt} from './noteCloseHandler'
import {unsavedTypingStore} from './unsavedTypingStore'
import {createNoteAutosaver, type NoteAutosaver} from './noteAutosaver'
import {useEditorMode} from './useEditorMode'
import {useKeyboardHeight} from './useKeyboardHeight'
import type {OpenedNote} from './useRestoredNote'
import {useNoteMedia} from './useNoteMedia'
import {useSheetDismissal} from './useSheetDismissal'

const ask = ({title, body, cancel, confirm}: ConfirmationPrompt) =>
  new Promise<boolean>(resolve =>
    showAlert(
      title,
      body,
      [
        {text: cancel, style: 'cancel', onPress: () => resolve(false)},
        {text: confirm, style: 'destructive', onPress: () => resolve(true)},
      ],
      {cancelable: true, onDismiss: () => resolve(false)},
    ),
  )

/** Uploading a short recording takes about this long on a phone's connection. */
const RECORDING_WAIT_MS = 5000
const wait = (ms: number) => new Promise<void>(resolve => setTimeout(resolve, ms))

export type OpenNoteModel = ReturnType<typeof useOpenNote>

/** The state and actions of one open note, from opening its sheet to closing it. */
export function useOpenNote(props: NoteEditorSheetProps, opened: OpenedNote) {
  const {note, hasUnsentEdits = false} = opened
  const {user} = useAuth()
  const userId = user?.id ?? ''
  const store = use(DataContext)
  const stored = useRecord('note', note.id)
  const currentNote = stored ?? props.note

  const isDraft = isDraftNoteId(note.id)
  const workspace = useRecord('workspace', workspaceIdOf(currentNote) ?? '')
  // A note that the service doesn't have yet was created on this device.
  const isAuthor =
    isNoteOwner(currentNote, user) || (!currentNote.userId && currentNote.serverUpdatedAt === null)
  // Viewers of a workspace can't edit their own notes in it either.
  const isOwner = isAuthor && !isViewerOf(workspace, userId)
  const canDelete = !isDraft && isOwner
  const knownShared = isSharedNote(currentNote)
  const sheet = useSheetDismissal(props.visible)
  const {isShown} = sheet
  const access = useNoteAccessSession({
    noteId: note.id,
    visible: isShown,
    draft: isDraft,
    knownShared,
    isOwner,
    collaborators: stored?.collaborators,
  })
  const mode = useEditorMode(access, {isDraft, isOwner, knownShared, hasUnsentEdits})
  const {canEdit, isLive, isJoinPending} = mode

  const [connectedEditor] = useState(createEditorHandle)
  const editor = connectedEditor.handle
  const autosaverOptions = useLatestFunctions({
    canEdit: () => canEdit,
    isShared: () => isLive || isJoinPending,
    getStored: () => (store ? findRecord(store.get(), 'note', note.id) : undefined),
    updateNote: props.updateNote,
    onNoteUpdated: props.onNoteUpdated,
    onForbidden: () => void access.refresh(),
    persistUnsaved: (unsaved: Parameters<typeof unsavedTypingStore.save>[2]) =>
      unsavedTypingStore.save(isDraft ? 'draft' : 'typing', userId, unsaved),
  })
  const [autosaver] = useState(() =>
    createNoteAutosaver(note, {...autosaverOptions, editor, clock: systemClock}),
  )
  const written = useSyncExternalStore(autosaver.subscribe, autosaver.get)

  const collaborationJoin = useCollaborationJoin({
    noteId: note.id,
    userId,
    visible: isShown,
    isPending: isJoinPending,
    hasLostRights: mode.hasLostRights,
    isRevoked: access.state.status === 'revoked',
    refreshAccess: access.refresh,
    // Before the editor page has loaded the note, nothing can have been typed.
    readNote: async () => ({
      ...autosaver.current(),
      ...(autosaver.hasReport() && (await autosaver.readPage())),
    }),
    isChanged: autosaver.isChanged,
    onRead: autosaver.applyPageContent,
    onJoin: mode.join,
  })

  const [unfinished, setUnfinished] = useState<PendingInsertion | null>(null)
  const recordingInsertion = useRef<Promise<void> | null>(null)
  const closeOptions = useLatestFunctions({
    canEdit: () => canEdit,
    canDelete: () => canDelete,
    mustSaveCopy: () => isJoinPending,
    saveCopy: collaborationJoin.saveCopy,
    async moveCopyToNewNote() {
      if (!store || access.state.status !== 'revoked') return
      await collaborationJoin
        .moveCopyToNewNote(store.get().createNoteFromCopy)
        .catch((error: unknown) => console.warn('A copy got no note of its own', error))
    },
    async waitForRecording() {
      if (!recordingInsertion.current) return
      await Promise.race([recordingInsertion.current, wait(RECORDING_WAIT_MS)])
      // The toolbar updates `unfinished` in an effect.
      await wait(0)
    },
    getUnfinished: () => unfinished,
    ask,
    focusText: editor.focus,
    showMessage: (title: string, body: string) => showAlert(title, body),
    dismiss: sheet.dismiss,
    workspaceId: () => workspaceIdOf(note),
    deleteNote: props.deleteNote,
    onClose: props.onClose,
    onDeleted: props.onDeleted,
  })
  const {createNote} = props
  const [closeHandler] = useState(() =>
    createNoteCloseHandler({...closeOptions, autosaver, createNote}),
  )
  const close = useLatestCallback(() => void closeHandler.close())

  // A shared note isn't editable until its page has loaded the shared document.
  const isPageEditable = useSyncExternalStore(editor.subscribe, () => editor.getState().isEditable)
  const canWrite = canEdit && (!isLive || isPageEditable)
  const media = useNoteMedia({editor, autosaver, canEdit: canWrite, isShown})
  const page = useEditorPage(connectedEditor, {
    visible: isShown,
    noteId: note.id,
    isCollaborative: isLive,
    canEdit,
    start: written,
    keyboardHeight: useKeyboardHeight(isShown),
    onTitle: title => autosaver.applyRemoteTitle(title),
    // Escape first closes an open menu.
    onEscape: () => {
      if (!pressBackKey()) close()
    },
    onMessage: media.onMessage,
    onEditsRefused: collaborationJoin.handleRefusedEdits,
  })
  const {content, text, getUnreportedContent} = page
  useEffect(() => {
    if (content && text !== undefined) return autosaver.handlePageReport(content, text)
    // The editor page was unloaded. The next one starts with its last content.
    const lastContent = getUnreportedContent()
    if (lastContent) autosaver.applyPageContent(lastContent)
  }, [autosaver, content, text, getUnreportedContent])
  useEffect(() => autosaver.scheduleAutosave(), [autosaver, canEdit])
  useEffect(() => autosaver.checkForRemoteChange(), [autosaver, stored])
  useSaveOnExit(autosaver, getUnreportedContent)

  return {
    note: currentNote,
    isDraft,
    isOwner,
    canEdit,
    /** Whether the text is editable now. The title, toolbar and AI are enabled with it. */
    canWrite,
    canDelete,
    isLive,
    isJoinPending,
    access,
    collaborationJoin,
    written,
    editor,
    page,
    media,
    sheet,
    autosaver,
    close,
    unfinished,
    setUnfinished,
    setRecordingInsertion: (insertion: Promise<void>) => {
      recordingInsertion.current = insertion
    },
    /** Closes the note. Resolves with true once the sheet is closed, or with false if the user stays. */
    closeFirst: () => closeHandler.close(),
    create: () => void closeHandler.createFromDraft(),
    remove: () => void closeHandler.deleteNote(),
    rename: (title: string) => {
      autosaver.rename(title)
      if (isLive) editor.setCollaborationTitle(title)
    },
    togglePinned: () => autosaver.togglePinned(),
    /** Persists the editor page's current content, in case the page or the app is terminated. */
    keepWritten: async () => {
      await autosaver.readLatest()
      autosaver.scheduleAutosave()
    },
    /** Opens the dialog in which the user resolves a conflict with another device's version. */
    compareVersions: async () => {
      await autosaver.flush()
      store?.get().openSyncConflict('note', note.id)
    },
  }
}

/** Saves edits when the app leaves the foreground and when the sheet unmounts. */
function useSaveOnExit(
  autosaver: NoteAutosaver,
  getUnreportedContent: EditorPage['getUnreportedContent'],
) {
  useEffect(() => {
    /** The last content that was passed to the autosaver. */
    let savedContent = getUnreportedContent()
    const saveReported = () => {
      const lastContent = getUnreportedContent()
      if (lastContent && lastContent !== savedContent) autosaver.applyPageContent(lastContent)
      savedContent = lastContent
      return autosaver.flush()
    }
    const saveLatest = async (earlier?: Promise<unknown>) => {
      await autosaver.readLatest()
      savedContent = getUnreportedContent()
      autosaver.scheduleAutosave()
      await earlier
      await autosaver.flush()
    }
    const stopState = appState.subscribe(state => {
      // Save the last reported content first, because the app may be terminated before the editor page answers.
      if (state !== 'active') void saveLatest(saveReported())
    })
    const stopUnload = subscribeToUnload(
      // Only the newest content, because saving older content first would delay it.
      () => void saveLatest(),
      () => void saveReported(),
    )
    return () => {
      stopState()
      stopUnload()
      void saveReported()
      autosaver.end()
    }
  }, [autosaver, getUnreportedContent])
}
