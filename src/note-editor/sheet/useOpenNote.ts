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
import type {NoteCopy, NoteEditorMessage} from '../kit/messages'
import type {EditorHandle, EditorPage} from '../kit/types'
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

/** Everything that happens to one note between the opening of its sheet and its end. */
export function useOpenNote(props: NoteEditorSheetProps, opened: OpenedNote) {
  const {note, isRestored, hasUnsentEdits = false} = opened
  const {user} = useAuth()
  const userId = user?.id ?? ''
  const store = use(DataContext)
  const stored = useRecord('note', note.id)
  const known = stored ?? props.note

  const isDraft = isDraftNoteId(note.id)
  const project = useRecord('workspace', workspaceIdOf(known) ?? '')
  // One that the service hasn't seen yet was made here.
  const isAuthor = isNoteOwner(known, user) || (!known.userId && known.serverUpdatedAt === null)
  // Whoever may only look at a project may only look at their own notes in it, too.
  const isOwner = isAuthor && !isViewerOf(project, userId)
  const knownShared = isSharedNote(known)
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

  const writerNeeds = useLatestFunctions({
    canEdit: () => canEdit,
    isShared: () => isLive || isJoinPending,
    getStored: () => (store ? findRecord(store.get(), 'note', note.id) : undefined),
    updateNote: props.updateNote,
    onNoteUpdated: props.onNoteUpdated,
    onForbidden: () => void access.refresh(),
    persistUnsaved: (unsaved: Parameters<typeof unsavedTypingStore.save>[2]) =>
      unsavedTypingStore.save(isDraft ? 'draft' : 'typing', userId, unsaved),
  })
  const [writer] = useState(() =>
    createNoteAutosaver(note, {...writerNeeds, clock: systemClock}, isRestored),
  )
  const written = useSyncExternalStore(writer.subscribe, writer.get)

  const handOver = useCollaborationJoin({
    noteId: note.id,
    userId,
    visible: isShown,
    isPending: isJoinPending,
    hasLostRights: knownShared && mode.hasLostRight,
    // Before the page has shown the note, nobody can have typed anything.
    readPage: async () => (writer.hasReport() ? writer.readPage() : writer.current()),
    getTitle: () => writer.get().title,
    isChanged: copy => writer.isChanged(copy),
    onRead: copy => writer.applyPageContent(copy),
    onJoin: mode.join,
  })
  const keepCopy = async (copy: NoteCopy) => {
    try {
      await handOver.saveCopy(copy)
    } catch (error) {
      handOver.fail()
      throw error
    }
  }

  const [unfinished, setUnfinished] = useState<PendingInsertion | null>(null)
  const connectedEditor = useRef<EditorHandle>(undefined)
  const recordingInsertion = useRef<Promise<void> | null>(null)
  const closingNeeds = useLatestFunctions({
    canEdit: () => canEdit,
    canDelete: () => !isDraft && isOwner,
    mustKeepCopy: () => isJoinPending,
    keepCopy,
    async rescueCopy() {
      if (!store || access.state.status !== 'revoked') return
      await handOver
        .createNoteFromCopy(store.get().createNote)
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
    focusText: () => connectedEditor.current?.focus(),
    showMessage: (title: string, body: string) => showAlert(title, body),
    dismiss: sheet.dismiss,
    workspaceId: () => workspaceIdOf(note),
    deleteNote: props.deleteNote,
    onClose: props.onClose,
    onDeleted: props.onDeleted,
  })
  const {createNote} = props
  const [closing] = useState(() => createNoteCloseHandler({...closingNeeds, writer, createNote}))
  const close = useLatestCallback(() => void closing.close())

  const mediaMessage = useRef<(message: NoteEditorMessage) => void>(undefined)
  const page = useEditorPage({
    visible: isShown,
    noteId: note.id,
    isCollaborative: isLive,
    canEdit,
    start: written,
    keyboardHeight: useKeyboardHeight(isShown),
    onTitle: title => writer.applyRemoteTitle(title),
    // First of all a menu that is open closes.
    onEscape: () => {
      if (!pressBackKey()) close()
    },
    onMessage: message => mediaMessage.current?.(message),
    onEditsRefused: handOver.saveCopy,
  })
  const {editor, content, text} = page
  // A shared note can't take anything before its page has it from the service or the device.
  const isPageEditable = useSyncExternalStore(editor.subscribe, () => editor.getState().isEditable)
  const canWrite = canEdit && (!isLive || isPageEditable)
  const media = useNoteMedia({editor, writer, canEdit: canWrite, isShown})
  useEffect(() => {
    mediaMessage.current = media.onMessage
  })
  useEffect(() => {
    writer.connect(editor)
    connectedEditor.current = editor
  }, [writer, editor])
  const {getUnreportedContent} = page
  useEffect(() => {
    if (content && text !== undefined) return writer.handlePageReport(content, text)
    // The page has gone, and the next one begins with what it said last.
    const words = getUnreportedContent()
    if (words) writer.applyPageContent({title: writer.get().title, ...words})
  }, [writer, content, text, getUnreportedContent])
  useEffect(() => writer.scheduleAutosave(), [writer, canEdit])
  useEffect(() => writer.checkForRemoteChange(), [writer, stored])
  useSaveOnExit(writer, page.getUnreportedContent)

  return {
    note: known,
    isDraft,
    isOwner,
    canEdit,
    /** Title, toolbar and AI work when the text does. */
    canWrite,
    canDelete: !isDraft && isOwner,
    isLive,
    isJoinPending,
    access,
    handOver,
    written,
    page,
    media,
    sheet,
    writer,
    close,
    unfinished,
    setUnfinished,
    setRecordingInsertion: (insertion: Promise<void>) => {
      recordingInsertion.current = insertion
      void insertion.then(() => {
        if (recordingInsertion.current === insertion) recordingInsertion.current = null
      })
    },
    /** True once the sheet has gone; false when the user stays. */
    closeFirst: () => closing.close(),
    create: () => void closing.createFromDraft(),
    remove: () => void closing.deleteNote(),
    rename: (title: string) => {
      writer.rename(title)
      if (isLive) editor.setCollaborationTitle(title)
    },
    togglePinned: () => writer.togglePinned(),
    /** Has the device keep what the page shows, in case the page or the app ends. */
    keepWritten: async () => {
      await writer.readLatest()
      writer.scheduleAutosave()
    },
    /** Lets the user choose between the text here and what another device made of it. */
    compareVersions: async () => {
      await writer.flush()
      store?.get().openSyncConflict('note', note.id)
    },
  }
}

/** Typing is saved when the app leaves the foreground, and when something else takes the sheet away. */
function useSaveOnExit(writer: NoteAutosaver, readLastWords: EditorPage['getUnreportedContent']) {
  useEffect(() => {
    /** The writer has these already, or newer ones. */
    let known = readLastWords()
    const saveKnown = () => {
      const words = readLastWords()
      if (words && words !== known) writer.applyPageContent({title: writer.get().title, ...words})
      known = words
      return writer.flush()
    }
    const saveLatest = async (earlier?: Promise<unknown>) => {
      await writer.readLatest()
      known = readLastWords()
      writer.scheduleAutosave()
      await earlier
      await writer.flush()
    }
    /** At once with what is known, since the app may end before the page answers. */
    const saveAll = () => saveLatest(saveKnown())
    const stopState = appState.subscribe(state => {
      if (state !== 'active') void saveAll()
    })
    const stopUnload = subscribeToUnload(
      // Alone: writing older words first would hold up the newest.
      () => void saveLatest(),
      () => void saveKnown(),
    )
    return () => {
      stopState()
      stopUnload()
      void saveKnown()
      writer.end()
    }
  }, [writer, readLastWords])
}
