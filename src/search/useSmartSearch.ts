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

const outcomeOf = <Item>(results: SmartSearchResult<Item>[]): Outcome<Item> =>
  results.length > 0 ? {status: 'results', results} : {status: 'empty'}

export interface SmartSearchParams<Item> {
  visible: boolean
  kind: RecordSearchConfig<Item>
  /** What is on the device is shown as it is there. */
  findStored: (id: string) => Item | undefined
  workspaces: readonly Workspace[]
  /** The whole record of a result that this device doesn't hold. */
  readRecord: (id: string) => Promise<Item>
  /** Gets the whole record. */
  onOpen: (id: string, record: Item) => void
}

/** What was asked for last, in every project, what came of it, and which result is being opened. */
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

  // An answer that comes after a newer question, or after the sheet was closed, counts no more.
  const question = useRef(0)
  useEffect(() => {
    if (!visible) question.current += 1
  }, [visible])

  const find = async (wanted: string) => {
    const text = wanted.trim()
    const number = ++question.current
    setOpeningId(null)
    if (text === '') return setOutcome({status: 'initial'})
    setLastQuery(text)
    setOutcome({status: 'loading'})
    try {
      const reply = await kind.request(apiFetch, {query: text, workspaceId: null, limit: 20})
      if (number !== question.current) return
      setOutcome(outcomeOf(resolveSearchResults(kind, reply, findStored, workspaces)))
    } catch (error) {
      if (number !== question.current) return
      console.warn(`[${LOG_NAMES[kind.name]}] search failed`, error)
      setOutcome({status: 'error'})
    }
  }

  const open = async ({id, record, isStored}: SmartSearchResult<Item>) => {
    if (isStored) return onOpen(id, record)
    const number = ++question.current
    setOpeningId(id)
    try {
      const whole = await readRecord(id)
      if (number === question.current) onOpen(id, whole)
    } catch {
      if (number === question.current) showAlert(searchCopy.openFailed, searchCopy.checkConnection)
    }
    if (number === question.current) setOpeningId(null)
  }

  return {
    outcome,
    openingId,
    find: (query: string) => void find(query),
    retry: () => void find(lastQuery),
    open: (result: SmartSearchResult<Item>) => void open(result),
  }
}
