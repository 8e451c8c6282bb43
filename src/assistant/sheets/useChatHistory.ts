import {useEffect, useRef, useState} from 'react'
import {getUserFacingMessage} from '@/auth/api/errors'
import type {AiChatSession} from '@/data/model/aiTypes'
import {useDataSelector} from '@/data/context'
import {aiScreenCopy} from '../copy'

const PAGE_SIZE = 20
/** Nobody is answered to every single letter. */
const SEARCH_DEBOUNCE_MS = 250

/** Past conversations, page by page, as far as the query goes. */
export function useChatHistory(visible: boolean) {
  const loadAiChatSessions = useDataSelector(data => data.loadAiChatSessions)
  const [wasVisible, setWasVisible] = useState(false)
  const [query, setQuery] = useState('')
  const [sessions, setSessions] = useState<AiChatSession[]>([])
  const [end, setEnd] = useState<{query: string; nextCursor?: string | null}>({query})
  const [isLoading, setLoading] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  if (wasVisible !== visible) {
    setWasVisible(visible)
    if (visible) setQuery('')
  }

  /** An answer counts only while its query is the current one. */
  const run = useRef(0)
  useEffect(() => {
    if (!visible) return
    const own = ++run.current
    const load = async () => {
      setLoading(true)
      let error: string | null = null
      const page = await loadAiChatSessions({limit: PAGE_SIZE, query}).catch((reason: unknown) => {
        error = getUserFacingMessage(reason, aiScreenCopy.errors.loadHistory)
      })
      if (own !== run.current) return
      setFailure(error)
      setSessions(page?.items ?? [])
      setEnd({query, nextCursor: page?.nextCursor})
      setLoading(false)
    }
    const timer = setTimeout(() => void load(), query === '' ? 0 : SEARCH_DEBOUNCE_MS)
    return () => {
      clearTimeout(timer)
      run.current += 1
      setLoading(false)
    }
  }, [visible, query, loadAiChatSessions])

  return {
    query,
    setQuery,
    sessions,
    isLoading,
    /** Why there are none. */
    failure,
    hasMore: Boolean(end.nextCursor),
    loadMore: async () => {
      // While somebody types, the list still shows what was found for the letters before.
      const {nextCursor: cursor} = end
      if (isLoading || !cursor || end.query !== query) return
      const own = run.current
      setLoading(true)
      const page = await loadAiChatSessions({limit: PAGE_SIZE, cursor, query}).catch(() => null)
      if (own !== run.current) return
      setLoading(false)
      // The button is still there, and asks for the same page again.
      if (!page) return
      setSessions(known => [...known, ...page.items])
      setEnd({query, nextCursor: page.nextCursor})
    },
    remove: (sessionId: string) => setSessions(known => known.filter(({id}) => id !== sessionId)),
  }
}
