/** Plain word search over what the account sees. */
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty} from '../payload'
import {type Fields, listRecords, type RecordKind, type StoredRecord} from './table'
import {createRecordSerializers} from './recordSerializers'

const HITS_AT_MOST = 100
const SUMMARY_LENGTH = 200

/** They stand in half of all texts. A name may be as short. */
const FILLERS = new Set(
  'для про или это что the and for with from about con los las del por para una'.split(' '),
)

/** Without its ending, so that "встречу" finds "встреча". */
const stemOf = (word: string) => (word.length > 5 ? word.slice(0, -2) : word)

const normalized = (text: unknown) =>
  typeof text === 'string' ? text.toLowerCase().replaceAll('ё', 'е') : ''

export function wordsOf(query: unknown) {
  return (normalized(query).match(/[\p{L}\p{N}]+/gu) ?? []).slice(0, 20).map(stemOf)
}

const bodyTextOf = ({text, summary, description, goal, location}: Fields) =>
  [text, summary, description, goal, location].filter(part => typeof part === 'string').join('\n')

function search(context: RequestContext, kind: RecordKind) {
  const {query, workspaceId, limit} = objectOrEmpty(context.request.body)
  const asked = wordsOf(query)
  const telling = asked.filter(word => word.length > 2 && !FILLERS.has(word))
  const words = telling.length > 0 ? telling : asked
  if (words.length === 0) return {items: []}
  const count = Number.isSafeInteger(limit)
    ? Math.min(Math.max(Number(limit), 1), HITS_AT_MOST)
    : 20
  const view: (record: StoredRecord) => Fields = createRecordSerializers(context)[kind]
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
    // Whoever asks for "a meeting with Igor" also means a call with him.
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
          [kind]: view(record),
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
