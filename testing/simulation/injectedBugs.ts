/** Bugs that are added to the store to test whether the simulation detects them. */
import type {DataStore} from '@/data/createDataStore'
import type {RecurringRule, Workspace} from '@/data/types'
import {DAY_MS} from '@/i18n/units'

interface Sent {
  method: string
  path: string
  headers: Record<string, string>
  body: Record<string, unknown>
}

type InjectBug = (store: DataStore) => void

/** Changes the store's requests. */
const changeRequests =
  (change: (sent: Sent, store: DataStore) => Partial<Sent> | undefined): InjectBug =>
  store => {
    const {core} = store
    const {request} = core
    core.request = (path, options = {}) => {
      const {method = 'GET', headers, body} = options
      const sent: Sent = {
        method,
        path,
        headers: (headers ?? {}) as Record<string, string>,
        body: typeof body === 'string' ? (JSON.parse(body) as Sent['body']) : {},
      }
      const changed = change(sent, store)
      if (!changed) return request(path, options)
      return request(path, {
        ...options,
        headers: changed.headers ?? headers,
        body: changed.body ? JSON.stringify(changed.body) : body,
      })
    }
  }

const renewIdempotencyKeys = (changedMethod: string) =>
  changeRequests(({method, headers}, {core}) => {
    const key = method === changedMethod && headers['Idempotency-Key']
    return key ? {headers: {...headers, 'Idempotency-Key': `${key} ${core.now()}`}} : undefined
  })

/** Changes the recurrence rule in every update of a series. */
const changeSeriesRules = (
  change: (rule: RecurringRule, known: RecurringRule, sent: Sent) => Partial<RecurringRule>,
) =>
  changeRequests((sent, {core}) => {
    const {method, path, body} = sent
    const seriesId = /^\/\w+\/series\/([^/]+)$/.exec(path)?.[1]
    const rule = body.recurrence as RecurringRule | undefined
    const {tasks, events} = core.get()
    const known = [...tasks, ...events].find(one => one.seriesId === seriesId)?.recurring
    if (method !== 'PATCH' || !rule || !known) return undefined
    return {body: {...body, recurrence: {...rule, ...change(rule, known, sent)}}}
  })

const without = (name: string, isMeant: (sent: Sent) => boolean) =>
  changeRequests(sent => {
    const {[name]: dropped, ...body} = sent.body
    return dropped && isMeant(sent) ? {body} : undefined
  })

const shiftStart = ({dtstart}: RecurringRule, ms: number) => ({
  dtstart: new Date(Date.parse(`${dtstart}Z`) + ms).toISOString().slice(0, dtstart.length),
})

/** Each bug with the violation that it causes, and the seed from which to search for one. */
export const INJECTED_BUGS: [string, InjectBug, RegExp, number?][] = [
  [
    'drops a change after a failed request',
    ({modules: {outbox}}) => {
      outbox.recordOutboxFailure = id => outbox.removeOutboxItem(id)
    },
    /^R1: .* lost|^R5: /,
  ],
  [
    'retries a create with a new idempotency key',
    renewIdempotencyKeys('POST'),
    /^R2: the service has .* twice/,
  ],
  [
    'retries an update with a new idempotency key',
    renewIdempotencyKeys('PATCH'),
    /^R1: .* again, over a newer/,
    57,
  ],
  [
    'keeps running in the previous browser tab',
    store => {
      store.persistAndStop = async () => {}
    },
    /^R1: |^R5: /,
  ],
  [
    'ignores failed writes to storage',
    ({core: {deps}}) => {
      const storage = {...deps.storage}
      deps.storage.setItem = (key, value) => storage.setItem(key, value).catch(() => {})
    },
    /^R1: .* lost|^R5: |^R8: /,
    49,
  ],
  [
    'loses the delete of a series when killed before the response',
    ({core}) => {
      const {setTombstones} = core
      core.setTombstones = kept => setTombstones({...kept, unanswered: []})
    },
    /^R9: /,
    340,
  ],
  [
    'restores deleted occurrences when a series changes',
    changeSeriesRules(({exDates}, _known, {body}) => ({
      exDates: body.title ? [] : exDates?.slice(-1),
    })),
    /^R10: .* adds/,
    23,
  ],
  [
    'changes a series without fetching it first',
    ({core}) => {
      const {request} = core
      core.request = async (path, options = {}) => {
        const kind = /^\/(tasks|events)\/series\/occurrences/.exec(path)?.[1]
        const isBeforeChange = options.method === 'GET' && kind
        return isBeforeChange ? core.get()[kind as 'tasks' | 'events'] : request(path, options)
      }
    },
    /^R10: /,
  ],
  [
    'moves a series twice as far',
    changeSeriesRules((rule, known) =>
      shiftStart(rule, Date.parse(`${rule.dtstart}Z`) - Date.parse(`${known.dtstart}Z`)),
    ),
    /^R10: .* new time/,
  ],
  [
    'starts a moved series weeks later',
    changeSeriesRules((rule, {dtstart}) =>
      rule.dtstart === dtstart ? {} : shiftStart(rule, 21 * DAY_MS),
    ),
    /^R10: .* loses/,
  ],
  [
    'doesn’t send the completion of an occurrence',
    without('completedAt', ({headers}) => Boolean(headers['Idempotency-Key']?.startsWith('once-'))),
    /^R1: .* completedAt/,
  ],
  ['doesn’t send deadlines', without('deadline', () => true), /^R1: .* deadline/],
  [
    'overwrites phases changed on another device',
    ({modules: {outbox}}) => {
      const {enqueueChange} = outbox
      outbox.enqueueChange = (kind, operation, id, {payload, ...change} = {}) => {
        // Removes the copy with which the service detects changed phases.
        const phases = (payload as Partial<Workspace> | undefined)?.phases?.map(phase => ({
          ...phase,
          asRead: undefined,
        }))
        const changedPayload = phases ? {...payload, phases} : payload
        enqueueChange(kind, operation, id, {
          ...change,
          payload: changedPayload,
          phasesBefore: undefined,
        })
      }
    },
    /^R1: .* phase/,
    13,
  ],
  [
    'overwrites reminders and guests changed on another device',
    ({modules: {outbox}}) => {
      const {enqueueChange} = outbox
      outbox.enqueueChange = (kind, operation, id, change) =>
        enqueueChange(kind, operation, id, {...change, listsBefore: undefined})
    },
    /^R1: .* took guest/,
    6,
  ],
]
