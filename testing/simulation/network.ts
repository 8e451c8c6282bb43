/** The way from one device to the service, with everything that can go wrong on it. */
import {ConnectionLost} from '../../service/serviceError'
import type {Service, ServiceReply, ServiceRequest} from '../../service/types'
import type {Clock} from '@/platform/types'
import {type Fault, createSeededRandomFor} from './faults'

type Direction = 'in' | 'out' | 'both'

interface NetworkSurroundings {
  /** Decides this device's faults. */
  seed: number
  clock: Clock
  /** The device's clock may be wrong. */
  worldTime: () => number
  has: (fault: Fault) => boolean
  isOutage: () => boolean
  /** Something on the way answers in place of the service. */
  isStrange: () => boolean
  /** No websocket connection succeeds, not even in the end. */
  hasNoSocket: boolean
  /** Lets the service carry the request out. */
  carryOut: (request: ServiceRequest, attempt: RequestAttempt) => ServiceReply
}

/** How a request reaches the service. */
export interface RequestAttempt {
  /** The device may never hear how that went. */
  isHeard: boolean
  /** It says the same as then, whatever has happened since. */
  firstTriedAt: number
}

const LONGEST_DELAY_MS = 30_000
const RENEWAL = '/auth/session/refresh'
/** News is late by no more than this. */
export const LONGEST_NEWS_DELAY_MS = 5_000

/** The reply to a write without its id, or with another record's where the device knows the right one. */
function garble({path}: ServiceRequest, reply: ServiceReply, other: unknown): ServiceReply {
  const {id, ...fields} = reply.body as {id: unknown}
  return {
    ...reply,
    body: path.endsWith(`/${String(id)}`) && other ? {...fields, id: other} : fields,
  }
}

/** Leaves out the fields of a record that the connection has sent before and that haven't changed since. */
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
  const cuts = new Set<{direction: Direction}>()
  let momentOfLast = 0
  let countInMoment = 0
  let idOfLast: unknown
  /** By the key that a request keeps. */
  const triedAt = new Map<string, number>()

  const isCut = (way: 'in' | 'out') =>
    [...cuts].some(({direction}) => direction === way || direction === 'both')

  /** The same request at the same time meets the same fate, whatever happened before it. */
  const nextRandom = () => {
    countInMoment = momentOfLast === now() ? countInMoment + 1 : 0
    momentOfLast = now()
    return createSeededRandomFor(seed, momentOfLast % 2 ** 31, countInMoment)
  }

  /** News that is lost, repeated or overtaken by younger news. */
  function deliverUnreliably(deliver: Parameters<Service['connect']>[1]): typeof deliver {
    const news = createSeededRandomFor(seed, now() % 2 ** 31, 9)
    return (event, payload) => {
      const fate = news()
      const later = () =>
        void clock.setTimeout(() => deliver(event, payload), news() * LONGEST_NEWS_DELAY_MS)
      if (!has('oddNews')) return deliver(event, payload)
      if (event === 'app:snapshot') return fate < 0.1 ? later() : deliver(event, payload)
      if (fate < 0.02) return
      if (fate < 0.07) return later()
      deliver(event, payload)
      if (fate < 0.12) later()
    }
  }

  const faultyService: Service = {
    ...service,
    handle(request) {
      const random = nextRandom()
      const usual = 20 + Math.floor(random() * 200)
      const fate = random()
      const late = Math.floor(random() * LONGEST_DELAY_MS)
      const key = request.headers['idempotency-key']
      if (key && !triedAt.has(key)) triedAt.set(key, surroundings.worldTime())
      if (isCut('out') || (has('lostRequest') && fate < 0.1)) {
        throw new ConnectionLost(late / 3)
      }
      if (surroundings.isOutage()) {
        const status = random() < 0.5 ? 500 : 503
        return {status, body: {message: 'Out of order'}, delayMs: usual}
      }
      if (request.path === RENEWAL && has('expiry') && random() < 0.3)
        return {status: 503, body: {message: 'Out of order'}, delayMs: usual}
      if (surroundings.isStrange()) {
        const message = 'no route matched'
        // A 404 in JSON would end the session.
        const body = random() < 0.5 && request.path !== RENEWAL ? {message} : message
        return {status: 404, body, delayMs: usual}
      }
      const isLost = isCut('in') || (has('lostReply') && fate >= 0.1 && fate < 0.2)
      const firstTriedAt = triedAt.get(key ?? '') ?? surroundings.worldTime()
      const reply = surroundings.carryOut(request, {isHeard: !isLost, firstTriedAt})
      if (isLost) throw new ConnectionLost(late / 3)
      const delayMs = has('lateReply') && fate >= 0.8 ? late : usual
      const {id} = (reply.body ?? {}) as {id?: unknown}
      if (request.method === 'GET' || !id) return {...reply, delayMs}
      const other = idOfLast
      idOfLast = id
      return {
        ...(has('wrongReply') && random() < 0.01 ? garble(request, reply, other) : reply),
        delayMs,
      }
    },
    connect(auth, deliver, onEnd = () => {}) {
      const isUnreachable = cuts.size > 0 || surroundings.isOutage() || surroundings.isStrange()
      if (surroundings.hasNoSocket || isUnreachable) throw new Error('websocket error')
      const receive = has('oddNews')
        ? deliverUnreliably(deliver)
        : has('partialNews')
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
    /** Returns what ends this cut. Others may last longer. */
    cut(direction: Direction) {
      const own = {direction}
      cuts.add(own)
      for (const end of connections) end()
      return () => void cuts.delete(own)
    },
    heal: () => cuts.clear(),
  }
}

export type Network = ReturnType<typeof createNetwork>
