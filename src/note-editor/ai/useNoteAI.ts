import {use, useState} from 'react'
import {showErrorAlert} from '@/auth/api/showErrorAlert'
import {useAuth} from '@/auth/AuthProvider'
import {useAiConsent} from '@/auth/consent/context'
import {TEXT_CONSENT_REQUEST} from '@/auth/consent/textConsentRequest'
import {DataContext} from '@/data/context'
import type {NoteNode} from '@/data/types'
import {showAlert} from '@/platform/alerts'
import {systemClock} from '@/platform/clock'
import {useKeepAwake} from '@/platform/keepAwake'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {noteEditorCopy} from '../copy'
import type {OpenNoteModel} from '../sheet/useOpenNote'
import {NoteAIAction} from './actions'
import {waitForNoteSync} from './organize/waitForNoteSync'
import {organizeNote, saveAndSyncNote, replaceAndSaveContent} from './organize/organizing'

type AISheet = Exclude<NoteAIAction, 'organize'>

/** Time in which the editor page sends pending edits of a shared note. It normally needs a tenth of this. */
const SHARED_NOTE_SYNC_MS = 1000

/** The AI features of the open note: the menu, its sheets, and inserting results into the text. */
export function useNoteAI(
  model: OpenNoteModel,
  onOpenNotesAISearch: ((query: string) => void) | undefined,
) {
  const {apiFetch} = useAuth()
  const {requestAiConsent} = useAiConsent()
  const store = use(DataContext)
  const {autosaver, isDraft, isLive, canWrite, written} = model
  const [open, setOpen] = useState<'menu' | AISheet | null>(null)
  const [isOrganizing, setOrganizing] = useState(false)
  /** How often each sheet was opened. Each opening starts a new request. */
  const [runs, setRuns] = useState({extractTasks: 0, research: 0, chat: 0})
  useKeepAwake('tandeo-note-organize', isOrganizing && model.sheet.isShown)
  const mayEdit = useLatestCallback(() => canWrite)
  const isShown = useLatestCallback(() => model.sheet.isShown)
  const isConnected = useLatestCallback(() => model.page.collaborationStatus === 'connected')
  const close = (layer: typeof open) => setOpen(now => (now === layer ? null : now))

  async function waitForSync(): Promise<boolean> {
    if (!isLive) return !store || waitForNoteSync(store, autosaver.noteId, systemClock)
    await new Promise(resolve => setTimeout(resolve, SHARED_NOTE_SYNC_MS))
    return isConnected()
  }

  async function organize() {
    setOpen(null)
    setOrganizing(true)
    try {
      const {rename} = model
      await organizeNote({apiFetch, autosaver, canEdit: mayEdit, waitForSync, rename})
    } catch (error) {
      console.warn('The note could not be organized', error)
      // Show no alert if the user has closed the note meanwhile.
      if (!isShown()) return
      showErrorAlert(noteEditorCopy.organizeFailed, error, noteEditorCopy.tryAgain)
    } finally {
      setOrganizing(false)
    }
  }

  async function choose(action: NoteAIAction) {
    if (!canWrite || isOrganizing) return
    if (isDraft) {
      showAlert(noteEditorCopy.createNoteFirstTitle, noteEditorCopy.createNoteFirstBody)
      return
    }
    if (!(await requestAiConsent(TEXT_CONSENT_REQUEST)) || !mayEdit()) return
    if (action === NoteAIAction.Organize) return organize()
    setRuns(known => ({...known, [action]: known[action] + 1}))
    setOpen(action)
  }

  /** Appends nodes to the note. Returns true once the note is saved. */
  async function append(nodes: readonly NoteNode[]): Promise<boolean> {
    if (!canWrite) return false
    try {
      const {content} = await autosaver.readPage()
      return await replaceAndSaveContent(autosaver, {
        ...content,
        content: [...(content.content ?? []), ...nodes],
      })
    } catch (error) {
      console.warn('Material could not be put into the note', error)
      showAlert(noteEditorCopy.saveFailed, noteEditorCopy.tryAgain)
      return false
    }
  }

  async function searchNotes() {
    const title = written.title.trim() || model.note.title
    if (await model.closeFirst()) onOpenNotesAISearch?.(title)
  }

  return {
    open: canWrite ? open : null,
    isOrganizing,
    runs,
    hasContent: (written.title + written.text).trim() !== '',
    toggleMenu: () => setOpen(now => (now === 'menu' ? null : 'menu')),
    close,
    choose: (action: NoteAIAction) => void choose(action),
    sendLatest: () => saveAndSyncNote({autosaver, waitForSync}),
    append,
    searchNotes: onOpenNotesAISearch && (() => void searchNotes()),
  }
}

export type NoteAIModel = ReturnType<typeof useNoteAI>
