import fc from 'fast-check'
import {readPinRecord} from '@/auth/pin/pinRecord'
import {readOfflineAccount} from '@/auth/session/offlineAccount'
import {readTokens, readUserProfile} from '@/auth/session/record'
import {normalizeSimpleRecurrence, normalizeTaskOccurrenceAt} from '../recurrence/rules'
import {normalizeLocalSeriesTombstones} from '../recurrence/tombstones'
import {normalizeAiAgent} from './agentsApi'
import {readAnalysisEvent} from './analysisRuns'
import {readChatHistory, readChatMessage, readChatPage} from './chatThreads'
import {normalizePmPortfolioResult, normalizePmProjectResult} from './pmReplies'
import {normalizeTaskRun, normalizeTaskRunInputRequest} from './taskRunsApi'

const tokens = {accessToken: 'a', refreshToken: 'r', deviceSessionToken: 'd'}

const readers: Record<string, (value: unknown, text: string) => unknown> = {
  agent: normalizeAiAgent,
  'analysis event': value =>
    readAnalysisEvent('plan', 'card', (value ?? {}) as Record<string, unknown>),
  'chat message': value => readChatMessage(value, 's1'),
  'chat history': readChatHistory,
  'chat page': readChatPage,
  'task run': value => normalizeTaskRun(value),
  'question of a run': normalizeTaskRunInputRequest,
  project: normalizePmProjectResult,
  portfolio: normalizePmPortfolioResult,
  repeat: normalizeSimpleRecurrence,
  'time of an occurrence': normalizeTaskOccurrenceAt,
  'deleted series': normalizeLocalSeriesTombstones,
  user: readUserProfile,
  'stored tokens': (_value, text) => readTokens(text),
  'stored PIN': (_value, text) => readPinRecord(text),
  'stored user': (_value, text) => readOfflineAccount(text, tokens),
}

/** Field names that the parsers use, so that random values get past their first checks. */
const names = fc.constantFrom(
  ...[
    '__proto__ constructor prototype toString id type text status user questions options',
    'messages sessions projects portfolio context card run inputRequest frequency until weekdays',
    'stamp lists changes jobId workspaceId agent items data role content createdAt',
  ].flatMap(row => row.split(' ')),
)

/** As text, because only JSON.parse creates "__proto__" as a regular field. */
const {json} = fc.letrec<{json: string}>(tie => ({
  json: fc.oneof(
    {maxDepth: 4},
    fc
      .constantFrom(null, true, 0, -1, 1e308, '', ' ', 'x', '2025-02-30T25:00:00Z')
      .map(value => JSON.stringify(value)),
    fc.array(tie('json'), {maxLength: 3}).map(items => `[${items.join()}]`),
    fc
      .array(fc.tuple(names, tie('json')), {maxLength: 5})
      .map(fields => `{${fields.map(([name, value]) => `"${name}":${value}`).join()}}`),
  ),
}))

test.each(Object.entries(readers))(
  'parsing random values as %s never throws or damages the state',
  (_name, read) => {
    const before = Object.getOwnPropertyNames(Object.prototype)
    fc.assert(
      fc.property(json, text => {
        const result = read(JSON.parse(text), text)
        expect(Object.getOwnPropertyNames(Object.prototype)).toEqual(before)
        if (typeof result === 'object' && result !== null && !Array.isArray(result))
          expect(Object.getPrototypeOf(result)).toBe(Object.prototype)
      }),
      {numRuns: 500},
    )
  },
)
