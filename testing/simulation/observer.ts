/** Stands beside the service and writes down what each request did to the account's records. */
import type {TestDevice} from '../../service/testing'
import type {Service, ServiceReply, ServiceRequest} from '../../service/types'
import type {RecordKind} from '@/data/types'
import type {RequestAttempt} from './network'
import {createSeriesChecker} from './seriesChecker'
import {type ConsistencyChecker, nameOf, type Values, writtenIn} from './consistencyChecker'

interface RecordEvent {
  entityType: RecordKind
  entityId: string
  tombstone: boolean
  payload: Values
}

/** Between reading a record and sending a change of it. */
const LONGEST_WAIT_MS = 65_000

const REFERENCES = ['workspaceId', 'parentId', 'eventId', 'noteId'] as const

/** What a request takes out of the trash. */
const restoredBy = ({path}: ServiceRequest) => /^\/\w+\/([^/]+)\/restore$/.exec(path)?.[1]

export function createObserver(
  service: Service,
  account: TestDevice,
  ledger: ConsistencyChecker,
  /** Whether the user's rights may be less than a device knows. */
  mayRefuse: () => boolean,
) {
  /** Each record's name by its id; a series has one too. */
  const names = new Map<string, string>()
  /** The id that a labelled thing got. */
  const idsByName = new Map<string, string>()
  /** Writes to series that the service has carried out: to a repeated one it only repeats its answer. */
  const carriedOut = new Set<string>()
  /** Whose request the service carries out, and when it was first sent. */
  let device = ''
  let triedAt = 0
  /** When a device last read a record, by both. */
  const readAt = new Map<string, number>()
  let isRestoring = false

  function register(id: string, name: string) {
    const known = idsByName.get(name)
    if (known && known !== id) ledger.report(`R2: the service has ${name} twice`)
    idsByName.set(name, id)
    names.set(id, name)
  }

  service.connect({...account, fingerprint: 'observer'}, (event, payload) => {
    if (event !== 'sync:event') return
    const {entityType: kind, entityId: id, tombstone, payload: record} = payload as RecordEvent
    if (tombstone) {
      const name = names.get(id)
      if (name) ledger.deletedOnService(name)
      return
    }
    const name = nameOf(kind, record)
    register(id, name)
    if (isRestoring) ledger.restore(name)
    const written = writtenIn(kind, record)
    // That of an occurrence is its series' label.
    if (record.seriesId) delete written.description
    const knownAt = readAt.get(`${device} ${id}`) ?? 0
    const isRead = knownAt > triedAt - LONGEST_WAIT_MS
    ledger.accept(device, name, written, {
      isNote: kind === 'note',
      knownAt: isRead ? knownAt : ledger.now(),
    })
  })

  const seriesWatch = createSeriesChecker(account, ledger)
  const watchSeries = (request: ServiceRequest, carryOut: () => ServiceReply) =>
    seriesWatch(request, {device, triedAt, nameOf: id => names.get(id)}, carryOut)

  function checkRequest({method, path, body}: ServiceRequest) {
    const call = `${method} ${path}`
    if (method === 'GET') return
    if (path.includes('local-') || JSON.stringify(body ?? null).includes('"local-')) {
      ledger.report(`R3: ${device} sent a temporary id in ${call} ${JSON.stringify(body)}`)
    }
    for (const reference of REFERENCES) {
      const id = (body as Values | undefined)?.[reference]
      if (typeof id === 'string' && !names.has(id)) {
        ledger.report(`R3: ${device} sent ${call} before the ${reference} that it names`)
      }
    }
    const name = names.get(path.split('/').at(-1)!)
    if (method === 'DELETE' && name) ledger.askToDelete(device, name)
    if (method === 'DELETE' && name && !ledger.mayDelete(name)) {
      ledger.report(`R1: ${device} deleted ${name}, which nobody had asked for`)
    }
  }

  /** A series is no record of its own on the devices, so that nothing is announced. */
  function noteSeries({method, path, headers}: ServiceRequest, {body}: ServiceReply) {
    const [, , , seriesId, isOccurrence] = path.split('/')
    const key = headers['idempotency-key']
    if (key && carriedOut.has(key)) return
    if (key) carriedOut.add(key)
    if (method === 'DELETE') ledger.deletedOnService(names.get(seriesId!)!)
    else if (!isOccurrence) {
      const series = body as Values
      const name = String(series.description)
      register(String(series.id), name)
      ledger.accept(device, name, {title: series.title})
    }
  }

  /** A create that is refused is made elsewhere; everything else ends there. */
  function noteRefusal({method, path, body}: ServiceRequest) {
    const name = names.get(path.split('/').at(-1)!)
    if (name) ledger.refuse(device, name, {isDelete: method === 'DELETE', body})
  }

  return {
    /** Lets the service answer a request of that device. */
    carryOut(
      from: string,
      request: ServiceRequest,
      {isHeard, firstTriedAt}: RequestAttempt,
    ): ServiceReply {
      device = from
      triedAt = firstTriedAt
      isRestoring = restoredBy(request) !== undefined
      checkRequest(request)
      if (request.method === 'GET')
        readAt.set(`${device} ${request.path.split('/').at(-1)}`, ledger.now())
      const reply = watchSeries(request, () => service.handle(request))
      // It went with its project, and may come back with it.
      const isMissing = reply.status === 404 && request.path.includes('/series/')
      if (isMissing && request.method !== 'GET') ledger.deleteFailed(device)
      // A series announces nothing itself.
      const restored = restoredBy(request)
      if (restored && reply.status < 300) ledger.restore(names.get(restored)!)
      if (reply.status === 403 && mayRefuse()) {
        // Whoever hasn't heard of it asks again.
        if (isHeard) noteRefusal(request)
      } else if (reply.status === 400 || reply.status === 403) {
        ledger.report(`R1: ${device} was refused ${request.method} ${request.path}`)
      }
      if (reply.status < 300 && request.method !== 'GET' && /^\/\w+\/series/.test(request.path)) {
        noteSeries(request, reply)
      }
      return reply
    },
  }
}

export type Observer = ReturnType<typeof createObserver>
