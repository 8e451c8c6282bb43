/** Searches for words in the records that the user can see. */
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty} from '../payload'
import {type Fields, listRecords, type RecordKind, type StoredRecord} from './table'
import {createRecordSerializers} from './recordSerializers'

const MAX_RESULTS = 100
const SUMMARY_LENGTH = 200

/** Frequent words that match too many texts. Names can be equally short, so word length isn't enough. */
const STOP_WORDS = new Set(
  'для про или это что the and for with from about con los las del por para una'.split(' '),
)

/** Removes the ending, so that "встречу" finds "встреча". */
const stemOf = (word: string) => (word.length > 5 ? word.slice(0, -2) : word)

const normalized = (text: unknown) =>
  typeof text === 'string' ? text.toLowerCase().replaceAll('ё', 'е') : ''

export function parseSearchWords(query: unknown) {
  return (normalized(query).match(/[\p{L}\p{N}]+/gu) ?? []).slice(0, 20).map(stemOf)
}

const bodyTextOf = ({text, summary, description, goal, location}: Fields) =>
  [text, summary, description, goal, location].filter(part => typeof part === 'string').join('\n')

function search(context: RequestContext, kind: RecordKind) {
  const {query, workspaceId, limit} = objectOrEmpty(context.request.body)
  const queryWords = parseSearchWords(query)
  const specificWords = queryWords.filter(word => word.length > 2 && !STOP_WORDS.has(word))
  const words = specificWords.length > 0 ? specificWords : queryWords
  if (words.length === 0) return {items: []}
  const count = Number.isSafeInteger(limit) ? Math.min(Math.max(Number(limit), 1), MAX_RESULTS) : 20
  const serialize: (record: StoredRecord) => Fields = createRecordSerializers(context)[kind]
  const projects = new Map(
    listRecords(context.db, context.userId, 'workspace').map(({id, fields}) => [id, fields.name]),
  )
  const hits = listRecords(context.db, context.userId, kind).flatMap(record => {
    if (typeof workspaceId === 'string' && record.workspaceId !== workspaceId) return []
    const title = normalized(record.fields.title ?? record.fields.name)
    const project = projects.get(record.workspaceId ?? '')
    const text = `${normalized(bodyTextOf(record.fields))}\n${normalized(project)}`
    const inTitle = words.filter(word => title.includes(word)).length
    const found = words.filter(word => title.includes(word) || text.includes(word)).length
    // Half of the words are enough: "a meeting with Igor" should also find a call with him.
    return found * 2 < words.length ? [] : [{record, rank: found * (words.length + 1) + inTitle}]
  })
  return {
    items: hits
      .toSorted(
        (one, other) =>
          other.rank - one.rank || other.record.updatedAt.localeCompare(one.record.updatedAt),
      )
      .slice(0, count)
      .map(({record}) => {
        const text = bodyTextOf(record.fields)
        return {
          [`${kind}Id`]: record.id,
          [kind]: serialize(record),
          title: record.fields.title ?? record.fields.name,
          text,
          summary: text.slice(0, SUMMARY_LENGTH),
          workspaceId: record.workspaceId,
        }
      }),
  }
}

export const smartSearch: ServiceModule = {
  routes: (['task', 'event', 'note', 'workspace'] as const).map(kind => ({
    method: 'POST',
    path: `/${kind}s/smart-search`,
    handle: (context: RequestContext) => search(context, kind),
  })),
}
