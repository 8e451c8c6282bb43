import {useEffect, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import {UNDO_DELETE_TIMEOUT_MS} from '@/data/ops/undo'
import type {NoteContent} from '@/data/types'
import {showAlert} from '@/platform/alerts'
import {systemClock} from '@/platform/clock'
import {useLatestCallback} from '@/ui/useLatestCallback'
import {noteEditorCopy} from '../copy'
import type {NoteEditorMessage, PageRect} from '../kit/messages'
import type {EditorHandle} from '../kit/types'
import {
  type AudioDeleteReceipt,
  findAudioBlock,
  removeAudioBlockById,
  restoreAudioBlock,
} from './audioBlocks'
import {createImageRequests} from './imageRequests'
import type {NoteAutosaver} from './noteAutosaver'
import {createWaveformAnalyzer} from './waveformAnalyzer'

interface NoteMediaOptions {
  editor: EditorHandle
  autosaver: NoteAutosaver
  canEdit: boolean
  isShown: boolean
}

const isRect = (rect: PageRect | undefined): rect is PageRect =>
  (['left', 'top', 'right', 'bottom', 'width', 'height'] as const).every(
    side => typeof rect?.[side] === 'number',
  )

/** Handles the editor page's messages about recordings and images. */
export function useNoteMedia({editor, autosaver, canEdit, isShown}: NoteMediaOptions) {
  const {apiFetch, apiUrl, accessToken, fingerprint, authSessionVersion} = useAuth()
  const [menu, setMenu] = useState<{id: string; rect?: PageRect} | null>(null)
  const [removed, setRemoved] = useState<(AudioDeleteReceipt & {token: string}) | null>(null)

  const getSession = useLatestCallback(() => ({apiUrl, accessToken, fingerprint}))
  const renewSession = useLatestCallback(() => void apiFetch('/users/me').catch(() => {}))
  const [waveforms] = useState(() => createWaveformAnalyzer(editor, getSession))
  const [images] = useState(() => createImageRequests({clock: systemClock, editor, renewSession}))
  useEffect(() => waveforms.stop, [waveforms, authSessionVersion])
  useEffect(() => images.end, [images])

  // Deleting a recording can be undone for a limited time.
  useEffect(() => {
    if (!removed) return
    const timer = setTimeout(() => setRemoved(null), UNDO_DELETE_TIMEOUT_MS)
    return () => clearTimeout(timer)
  }, [removed])
  if (removed && !isShown) setRemoved(null)

  /** Applies `change` to the editor page's current document, so that recent typing is kept. */
  async function changeDocument(
    verb: 'delete' | 'restore',
    change: (content: NoteContent) => NoteContent | null,
  ) {
    try {
      const {content} = await editor.readNote()
      const next = change(content)
      if (next) autosaver.replaceContent(next)
    } catch (error) {
      console.warn(`Failed to ${verb} audio block:`, error)
    }
  }

  const deleteAudio = (id: string) => {
    setMenu(null)
    if (!canEdit || id === '') return
    void changeDocument('delete', content => {
      const result = removeAudioBlockById(content, id)
      if (!result) return null
      const random = Math.random().toString(36).slice(2, 7)
      setRemoved({...result.receipt, token: `audio-delete-${Date.now()}-${random}`})
      return result.content
    })
  }
  const undoDelete = () => {
    if (!removed) return
    setRemoved(null)
    void changeDocument('restore', content => restoreAudioBlock(content, removed))
  }

  /** The editor page shows AI actions for uploaded files, but they aren't available yet. */
  async function explainFileAi(id: string) {
    const {content} = await editor.readNote()
    const block = findAudioBlock(content, id)
    if (block?.attrs?.source !== 'upload') return
    showAlert(noteEditorCopy.fileAiUnavailableTitle, noteEditorCopy.fileAiUnavailableBody)
  }

  function onMessage({type, payload}: NoteEditorMessage) {
    switch (type) {
      case 'tandeo-audio-actions':
        return setMenu({id: payload.id, ...(isRect(payload.rect) && {rect: payload.rect})})
      case 'tandeo-audio-delete':
        return deleteAudio(payload.id)
      case 'tandeo-audio-ai-action':
        return void explainFileAi(payload.id).catch(() => {})
      case 'tandeo-audio-waveform-request':
        return void waveforms.answer(payload)
      case 'tandeo-note-image-picker':
        return images.answer(payload)
    }
  }
  return {
    onMessage,
    menu,
    closeMenu: () => setMenu(null),
    deleteAudio,
    removed,
    undoDelete,
    /** Rejects with a message for the user. */
    requestImage: images.request,
  }
}
