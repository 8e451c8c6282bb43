/*
 * Runs a search, keeps its outcome and opens a chosen result, first fetching the record if it may
 * be incomplete. Searches and fetches share one counter: each takes a new number and, after
 * waiting, acts only if that number is still the latest. Starting either one therefore makes a
 * pending one of either kind lose its effect.
 */
import {useEffect, useRef, useState} from 'react'
import {useAuth} from '@/auth/AuthProvider'
import type {Workspace} from '@/data/types'
import {showAlert} from '@/platform/alerts'
import {searchCopy} from './copy'
import {
  resolveSearchResults,
  type SearchedRecord,
  type RecordSearchConfig,
  type SmartSearchResult,
} from './results'

const LOG_NAMES = {
  tasks: 'TasksSmartSearchSheet',
  notes: 'NotesSmartSearchSheet',
  events: 'EventsSmartSearchSheet',
}

type Outcome<Item> =
  | {status: 'initial' | 'loading' | 'empty' | 'error'}
  | {status: 'results'; results: SmartSearchResult<Item>[]}

const toOutcome = <Item>(results: SmartSearchResult<Item>[]): Outcome<Item> =>
  results.length > 0 ? {status: 'results', results} : {status: 'empty'}

export interface SmartSearchParams<Item> {
  visible: boolean
  kind: RecordSearchConfig<Item>
  /** Returns the stored record, if any. */
  findStored: (id: string) => Item | undefined
  workspaces: readonly Workspace[]
  /** Fetches a record that this device lacks. */
  readRecord: (id: string) => Promise<Item>
  /** Called with the complete record. */
  onOpen: (id: string, record: Item) => void
}

/** State of an AI search: the last query, its results and the result being opened. */
export function useSmartSearch<Item extends SearchedRecord>({
  visible,
  kind,
  findStored,
  workspaces,
  readRecord,
  onOpen,
}: SmartSearchParams<Item>) {
  const {apiFetch} = useAuth()
  const [lastQuery, setLastQuery] = useState('')
  const [outcome, setOutcome] = useState<Outcome<Item>>({status: 'initial'})
  const [openingId, setOpeningId] = useState<string | null>(null)

  // Number of the latest request. Responses to earlier ones, or after closing the sheet, are
  // ignored.
  const latestRequest = useRef(0)
  useEffect(() => {
    if (!visible) latestRequest.current += 1
  }, [visible])

  const find = async (searchText: string) => {
    const text = searchText.trim()
    const number = ++latestRequest.current
    // A pending fetch is now outdated and will skip its own reset, so the ID must be cleared here.
    setOpeningId(null)
    // The number was already raised, so a reply to an earlier search can't replace the initial
    // state.
    if (text === '') return setOutcome({status: 'initial'})
    setLastQuery(text)
    setOutcome({status: 'loading'})
    try {
      const reply = await kind.request(apiFetch, {query: text, workspaceId: null, limit: 20})
      if (number !== latestRequest.current) return
      setOutcome(toOutcome(resolveSearchResults(kind, reply, findStored, workspaces)))
    } catch (error) {
      if (number !== latestRequest.current) return
      console.warn(`[${LOG_NAMES[kind.name]}] search failed`, error)
      setOutcome({status: 'error'})
    }
  }

  const open = async ({id, record, isStored}: SmartSearchResult<Item>) => {
    if (isStored) return onOpen(id, record)
    const number = ++latestRequest.current
    setOpeningId(id)
    try {
      const whole = await readRecord(id)
      if (number === latestRequest.current) onOpen(id, whole)
    } catch {
      if (number === latestRequest.current)
        showAlert(searchCopy.openFailed, searchCopy.checkConnection)
    }
    // If another result was chosen during the wait, openingId already belongs to that one and must
    // stay.
    if (number === latestRequest.current) setOpeningId(null)
  }

  return {
    outcome,
    openingId,
    find: (query: string) => void find(query),
    // lastQuery holds the last non-empty query, already trimmed. Clearing the search field doesn't
    // change it, and before the first search a retry just restores the initial state.
    retry: () => void find(lastQuery),
    open: (result: SmartSearchResult<Item>) => void open(result),
  }
}
