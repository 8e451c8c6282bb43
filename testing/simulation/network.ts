/** Simulates a device's network connection to the service, with its faults. */
import {ConnectionLost} from '../../service/serviceError'
import type {Service, ServiceReply, ServiceRequest} from '../../service/types'
import type {Clock} from '@/platform/types'
import {type Fault, createSeededRandomFor} from './faults'

type Direction = 'in' | 'out' | 'both'

interface NetworkSurroundings {
  /** Determines this device's network faults. */
  seed: number
  clock: Clock
  /** Returns the real time, because the device's clock may be wrong. */
  worldTime: () => number
  has: (fault: Fault) => boolean
  isOutage: () => boolean
  /** Returns true while a proxy responds instead of the service. */
  isProxyFault: () => boolean
  /** Websocket connections always fail, even after all other faults have ended. */
  hasNoSocket: boolean
  /** Passes the request to the service. */
  handleRequest: (request: ServiceRequest, attempt: RequestAttempt) => ServiceReply
}

/** Information about one attempt of a request. */
export interface RequestAttempt {
  /** False if the response is lost. */
  isDelivered: boolean
  /** Time of the first attempt. Retries send the same content. */
  firstTriedAt: number
}

const MAX_RESPONSE_DELAY_MS = 30_000
const RENEWAL = '/auth/session/refresh'
/** Maximum delay of a websocket message. */
export const MAX_MESSAGE_DELAY_MS = 5_000

/** Removes the ID from a response, or replaces it by another record's if the device knows the right one. */
function changeResponseId(
  {path}: ServiceRequest,
  reply: ServiceReply,
  previousId: unknown,
): ServiceReply {
  const {id, ...fields} = reply.body as {id: unknown}
  return {
    ...reply,
    body: path.endsWith(`/${String(id)}`) && previousId ? {...fields, id: previousId} : fields,
  }
}

/** Omits fields that were sent before on the connection and haven't changed. */
function omitUnchangedFields(
  deliver: Parameters<Service['connect']>[1],
): Parameters<Service['connect']>[1] {
  const sent = new Map<string, Record<string, unknown>>()
  return (event, message) => {
    if (event !== 'sync:event') return deliver(event, message)
    const {entityId, payload, tombstone} = message as {
      entityId: string
      payload: Record<string, unknown>
      tombstone: boolean
    }
    if (tombstone) {
      sent.delete(entityId)
      return deliver(event, message)
    }
    const before = sent.get(entityId)
    sent.set(entityId, payload)
    const changed = Object.entries(payload).filter(
      ([name, value]) =>
        !before ||
        ['id', 'updatedAt'].includes(name) ||
        JSON.stringify(value) !== JSON.stringify(before[name]),
    )
    deliver(event, {...(message as object), payload: Object.fromEntries(changed)})
  }
}

export function createNetwork(service: Service, surroundings: NetworkSurroundings) {
  const {seed, clock, has} = surroundings
  const now = () => clock.now()
  const connections = new Set<() => void>()
  const interruptions = new Set<{direction: Direction}>()
  let momentOfLast = 0
  let countInMoment = 0
  let idOfLast: unknown
  /** Time of the first attempt by idempotency key. */
  const firstAttempts = new Map<string, number>()

  const isDisconnected = (way: 'in' | 'out') =>
    [...interruptions].some(({direction}) => direction === way || direction === 'both')

  /**
   * Depends only on the time and the order of requests, so that the same request always gets the same fault.
   */
  const nextRandom = () => {
    countInMoment = momentOfLast === now() ? countInMoment + 1 : 0
    momentOfLast = now()
    return createSeededRandomFor(seed, momentOfLast % 2 ** 31, countInMoment)
  }

  /** Loses, repeats or delays messages. */
  function deliverUnreliably(deliver: Parameters<Service['connect']>[1]): typeof deliver {
    const nextMessageRandom = createSeededRandomFor(seed, now() % 2 ** 31, 9)
    return (event, payload) => {
      const chance = nextMessageRandom()
      const deliverLater = () =>
        void clock.setTimeout(
          () => deliver(event, payload),
          nextMessageRandom() * MAX_MESSAGE_DELAY_MS,
        )
      if (!has('unreliableMessages')) return deliver(event, payload)
      if (event === 'app:snapshot') return chance < 0.1 ? deliverLater() : deliver(event, payload)
      if (chance < 0.02) return
      if (chance < 0.07) return deliverLater()
      deliver(event, payload)
      if (chance < 0.12) deliverLater()
    }
  }

  const faultyService: Service = {
    ...service,
    handle(request) {
      const random = nextRandom()
      const usual = 20 + Math.floor(random() * 200)
      const chance = random()
      const late = Math.floor(random() * MAX_RESPONSE_DELAY_MS)
      const key = request.headers['idempotency-key']
      if (key && !firstAttempts.has(key)) firstAttempts.set(key, surroundings.worldTime())
      if (isDisconnected('out') || (has('lostRequest') && chance < 0.1)) {
        throw new ConnectionLost(late / 3)
      }
      if (surroundings.isOutage()) {
        const status = random() < 0.5 ? 500 : 503
        return {status, body: {message: 'Unavailable'}, delayMs: usual}
      }
      if (request.path === RENEWAL && has('tokenExpiry') && random() < 0.3)
        return {status: 503, body: {message: 'Unavailable'}, delayMs: usual}
      if (surroundings.isProxyFault()) {
        const message = 'no route matched'
        // A 404 with JSON would end the session.
        const body = random() < 0.5 && request.path !== RENEWAL ? {message} : message
        return {status: 404, body, delayMs: usual}
      }
      const isLost = isDisconnected('in') || (has('lostReply') && chance >= 0.1 && chance < 0.2)
      const firstTriedAt = firstAttempts.get(key ?? '') ?? surroundings.worldTime()
      const reply = surroundings.handleRequest(request, {isDelivered: !isLost, firstTriedAt})
      if (isLost) throw new ConnectionLost(late / 3)
      const delayMs = has('lateReply') && chance >= 0.8 ? late : usual
      const {id} = (reply.body ?? {}) as {id?: unknown}
      if (request.method === 'GET' || !id) return {...reply, delayMs}
      const previousId = idOfLast
      idOfLast = id
      return {
        ...(has('wrongResponseId') && random() < 0.01
          ? changeResponseId(request, reply, previousId)
          : reply),
        delayMs,
      }
    },
    connect(auth, deliver, onEnd = () => {}) {
      const isUnreachable =
        interruptions.size > 0 || surroundings.isOutage() || surroundings.isProxyFault()
      if (surroundings.hasNoSocket || isUnreachable) throw new Error('websocket error')
      const receive = has('unreliableMessages')
        ? deliverUnreliably(deliver)
        : has('partialMessages')
          ? omitUnchangedFields(deliver)
          : deliver
      const connection = service.connect(auth, receive, onEnd)
      connections.add(onEnd)
      return {
        ...connection,
        disconnect() {
          connections.delete(onEnd)
          connection.disconnect()
        },
      }
    },
  }
  return {
    faultyService,
    /** Interrupts the connection. Returns a function that ends this interruption; others may continue. */
    disconnect(direction: Direction) {
      const interruption = {direction}
      interruptions.add(interruption)
      for (const end of connections) end()
      return () => void interruptions.delete(interruption)
    },
    reconnect: () => interruptions.clear(),
  }
}

export type Network = ReturnType<typeof createNetwork>
