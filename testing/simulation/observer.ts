/** Observes the service and reports the effects of each request to the checker. */
import type {TestDevice} from '../../service/testing'
import type {Service, ServiceReply, ServiceRequest} from '../../service/types'
import type {RecordKind} from '@/data/types'
import type {RequestAttempt} from './network'
import {createSeriesChecker} from './seriesChecker'
import {
  type ConsistencyChecker,
  getRecordName,
  type Values,
  getWrittenValues,
} from './consistencyChecker'

interface RecordEvent {
  entityType: RecordKind
  entityId: string
  tombstone: boolean
  payload: Values
}

/** Maximum time between reading a record and sending a change of it. */
const MAX_WAIT_MS = 65_000

const REFERENCES = ['workspaceId', 'parentId', 'eventId', 'noteId'] as const

/** Returns the ID of the record that a request restores from the trash. */
const getRestoredId = ({path}: ServiceRequest) => /^\/\w+\/([^/]+)\/restore$/.exec(path)?.[1]

export function createObserver(
  service: Service,
  account: TestDevice,
  checker: ConsistencyChecker,
  /** Returns whether the user may have fewer rights than a device knows. */
  mayLackPermission: () => boolean,
) {
  /** Names of records and series by ID. */
  const names = new Map<string, string>()
  /** IDs by name. */
  const idsByName = new Map<string, string>()
  /** Workspace IDs by series ID. */
  const seriesWorkspaces = new Map<string, string | null>()
  /** Idempotency keys of applied series requests. For a retry the service only repeats its response. */
  const appliedKeys = new Set<string>()
  /** The device whose request is being processed, and the time of its first attempt. */
  let device = ''
  let triedAt = 0
  /** When a device last fetched a record, by device and ID. */
  const readAt = new Map<string, number>()
  let isRestoring = false

  function register(id: string, name: string) {
    const known = idsByName.get(name)
    if (known && known !== id) checker.report(`R2: the service has ${name} twice`)
    idsByName.set(name, id)
    names.set(id, name)
  }

  service.connect({...account, fingerprint: 'observer'}, (event, payload) => {
    if (event !== 'sync:event') return
    const {entityType: kind, entityId: id, tombstone, payload: record} = payload as RecordEvent
    if (tombstone) {
      const name = names.get(id)
      if (name) checker.recordServiceDelete(name)
      return
    }
    const name = getRecordName(kind, record)
    register(id, name)
    if (isRestoring) checker.recordRestore(name)
    if (kind === 'task') checker.recordParent(name, record.parentId)
    const written = getWrittenValues(kind, record)
    // The description of an occurrence is its series' label.
    if (record.seriesId) delete written.description
    const knownAt = readAt.get(`${device} ${id}`) ?? 0
    const isRead = knownAt > triedAt - MAX_WAIT_MS
    checker.recordAccepted(device, name, written, {
      isNote: kind === 'note',
      knownAt: isRead ? knownAt : checker.now(),
    })
  })

  const seriesWatch = createSeriesChecker(account, checker)
  const watchSeries = (request: ServiceRequest, handleRequest: () => ServiceReply) =>
    seriesWatch(request, {device, triedAt, getRecordName: id => names.get(id)}, handleRequest)

  function checkRequest({method, path, body}: ServiceRequest) {
    const call = `${method} ${path}`
    if (method === 'GET') return
    if (path.includes('local-') || JSON.stringify(body ?? null).includes('"local-')) {
      checker.report(`R3: ${device} sent a local ID in ${call} ${JSON.stringify(body)}`)
    }
    for (const reference of REFERENCES) {
      const id = (body as Values | undefined)?.[reference]
      if (typeof id === 'string' && !names.has(id)) {
        checker.report(`R3: ${device} sent ${call} before creating its ${reference}`)
      }
    }
    const name = names.get(path.split('/').at(-1)!)
    if (method === 'DELETE' && name) checker.recordDeleteRequest(device, name)
    if (method === 'DELETE' && name && !checker.mayDelete(name)) {
      checker.report(`R1: ${device} deleted ${name}, which no user had deleted`)
    }
  }

  /**
   * Returns whether the request is for a series that was deleted with its workspace, and can be restored with it. The
   * service still accepts the delete if an occurrence was moved elsewhere.
   */
  function isForDeletedSeries({method, path}: ServiceRequest, {status}: ServiceReply) {
    const seriesId = /^\/\w+\/series\/([^/]+)$/.exec(path)?.[1]
    const workspace = names.get(seriesWorkspaces.get(seriesId ?? '') ?? '')
    const isDeleted = workspace !== undefined && checker.isDeletedOnService(workspace)
    return (method === 'DELETE' && isDeleted) || (status === 404 && path.includes('/series/'))
  }

  /** Reports changes of series, for which the service sends no messages. */
  function reportSeries({method, path, headers}: ServiceRequest, {body}: ServiceReply) {
    const [, , , seriesId, isOccurrence] = path.split('/')
    const key = headers['idempotency-key']
    if (key && appliedKeys.has(key)) return
    if (key) appliedKeys.add(key)
    if (method === 'DELETE') checker.recordServiceDelete(names.get(seriesId!)!)
    else if (!isOccurrence) {
      const series = body as Values
      const name = String(series.description)
      register(String(series.id), name)
      seriesWorkspaces.set(String(series.id), series.workspaceId as string | null)
      checker.recordAccepted(device, name, {title: series.title})
    }
  }

  /**
   * Reports a refused change. Refused creates have no name yet; they are sent again with another workspace.
   */
  function reportRefusal({method, path, body}: ServiceRequest) {
    const name = names.get(path.split('/').at(-1)!)
    if (name) checker.recordRefusal(device, name, {isDelete: method === 'DELETE', body})
  }

  return {
    /** Passes a device's request to the service. */
    handleRequest(
      from: string,
      request: ServiceRequest,
      {isDelivered, firstTriedAt}: RequestAttempt,
    ): ServiceReply {
      device = from
      triedAt = firstTriedAt
      isRestoring = getRestoredId(request) !== undefined
      checkRequest(request)
      if (request.method === 'GET')
        readAt.set(`${device} ${request.path.split('/').at(-1)}`, checker.now())
      const reply = watchSeries(request, () => service.handle(request))
      if (request.method !== 'GET' && isForDeletedSeries(request, reply))
        checker.recordFailedDelete(device)
      // The service sends no message for a series.
      const restored = getRestoredId(request)
      if (restored && reply.status < 300) checker.recordRestore(names.get(restored)!)
      if (reply.status === 403 && mayLackPermission()) {
        // If the response is lost, the device sends the request again.
        if (isDelivered) reportRefusal(request)
      } else if (reply.status === 400 || reply.status === 403) {
        checker.report(`R1: ${device} was refused ${request.method} ${request.path}`)
      }
      if (reply.status < 300 && request.method !== 'GET' && /^\/\w+\/series/.test(request.path)) {
        reportSeries(request, reply)
      }
      return reply
    },
  }
}

export type Observer = ReturnType<typeof createObserver>
