import {useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import {useAuth} from '@/auth/AuthProvider'
import {useKeepAwake} from '@/platform/keepAwake'
import {noteAiCopy} from '../copy'
import {useRunToken} from '../useRunToken'
import {buildResearchCardsFromSourcesPayload, type NoteAIResearchCard} from './cards'

const CANCELLED = /FetchRequestCanceledException|fetch request has been canceled/i

const isCancelled = (error: unknown) =>
  error instanceof Error && (error.name === 'AbortError' || CANCELLED.test(error.message))

interface ResearchOptions {
  noteId: string
  visible: boolean
  runToken?: number
  sendNote: () => Promise<unknown>
}

/** Searches for links and context for a note whenever the sheet opens. */
export function useResearch({noteId, visible, runToken, sendNote}: ResearchOptions) {
  const {apiFetch} = useAuth()
  const [isSearching, setSearching] = useState(false)
  const [cards, setCards] = useState<readonly NoteAIResearchCard[]>([])
  const [errorText, setErrorText] = useState('')
  const latestSearch = useRef(0)

  async function search() {
    const currentSearch = ++latestSearch.current
    const isLatest = () => currentSearch === latestSearch.current
    setSearching(true)
    setErrorText('')
    try {
      await sendNote()
      const reply = await apiFetch('/notes/research', {
        method: 'POST',
        body: JSON.stringify({noteId}),
      })
      if (!isLatest()) return
      const found = buildResearchCardsFromSourcesPayload(reply)
      const {noSourcesFound, backendNoCards} = noteAiCopy
      setCards(found.cards)
      if (found.cards.length === 0) {
        setErrorText(found.hasSourcesPayload ? noSourcesFound : backendNoCards)
      }
    } catch (error) {
      if (!isLatest()) return
      console.warn('No material could be searched for', error)
      const {searchInterrupted, researchFailed} = noteAiCopy
      setCards([])
      setErrorText(
        isCancelled(error) ? searchInterrupted : getUserFacingMessage(error, researchFailed),
      )
    } finally {
      if (isLatest()) setSearching(false)
    }
  }

  const isDue = useRunToken(visible, runToken, () => void search())
  const isRunning = isSearching || isDue
  useKeepAwake('tandeo-note-research', visible && isRunning)
  return {isRunning, cards, errorText, search}
}
