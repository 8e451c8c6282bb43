import {useEffect, useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import type {AiChatSession} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import {aiScreenCopy} from '../copy'

const PAGE_SIZE = 20
/** Debounces the search while the user types. */
const SEARCH_DEBOUNCE_MS = 250

/** Loads the past conversations that match the query, page by page. */
export function useChatHistory(visible: boolean) {
  const loadAiChatSessions = useDataSelector(data => data.loadAiChatSessions)
  const [wasVisible, setWasVisible] = useState(false)
  const [query, setQuery] = useState('')
  const [sessions, setSessions] = useState<AiChatSession[]>([])
  const [lastPage, setLastPage] = useState<{query: string; nextCursor?: string | null}>({query})
  const [isLoading, setLoading] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  if (wasVisible !== visible) {
    setWasVisible(visible)
    if (visible) setQuery('')
  }

  /** Number of the current search. Responses to earlier ones are stale and ignored. */
  const searchNumber = useRef(0)
  useEffect(() => {
    if (!visible) return
    const requestNumber = ++searchNumber.current
    const load = async () => {
      setLoading(true)
      let error: string | null = null
      const page = await loadAiChatSessions({limit: PAGE_SIZE, query}).catch((reason: unknown) => {
        error = getUserFacingMessage(reason, aiScreenCopy.errors.loadHistory)
      })
      if (requestNumber !== searchNumber.current) return
      setFailure(error)
      setSessions(page?.items ?? [])
      setLastPage({query, nextCursor: page?.nextCursor})
      setLoading(false)
    }
    const timer = setTimeout(() => void load(), query === '' ? 0 : SEARCH_DEBOUNCE_MS)
    return () => {
      clearTimeout(timer)
      searchNumber.current += 1
      setLoading(false)
    }
  }, [visible, query, loadAiChatSessions])

  return {
    query,
    setQuery,
    sessions,
    isLoading,
    /** Error message if the first page could not be loaded. */
    failure,
    hasMore: Boolean(lastPage.nextCursor),
    loadMore: async () => {
      // While the user types, the list still shows the results of the previous query.
      const {nextCursor: cursor} = lastPage
      if (isLoading || !cursor || lastPage.query !== query) return
      const requestNumber = searchNumber.current
      setLoading(true)
      const page = await loadAiChatSessions({limit: PAGE_SIZE, cursor, query}).catch(() => null)
      if (requestNumber !== searchNumber.current) return
      setLoading(false)
      // After an error, the button stays and requests the same page again.
      if (!page) return
      setSessions(known => [...known, ...page.items])
      setLastPage({query, nextCursor: page.nextCursor})
    },
    remove: (sessionId: string) => setSessions(known => known.filter(({id}) => id !== sessionId)),
  }
}
