/** Looks at what each change of a whole series does to its occurrences to come. */
import type {TestDevice} from '../../service/testing'
import type {ServiceReply, ServiceRequest} from '../../service/types'
import type {Task} from '@/data/types'
import {DAY_MS} from '@/i18n/units'
import type {ConsistencyChecker} from './consistencyChecker'

const WATCHED_MS = 6 * 7 * DAY_MS
/** As far ahead as the app shows occurrences, which can be deleted there. */
const SHOWN_MS = 366 * DAY_MS
/** So long after another device's change a device may not know of it. */
const UNHEARD_MS = 65_000

interface Sender {
  device: string
  triedAt: number
  /** The series' label. */
  nameOf: (id: string) => string | undefined
}

const isoOf = (time: number) => new Date(time).toISOString()

export function createSeriesChecker({request: ask}: TestDevice, ledger: ConsistencyChecker) {
  /** By series, who changed it last. */
  const changes = new Map<string, {device: string; at: number}>()

  function instantsOf(kind: string, id: string, from: number, to: number) {
    const window = `from=${isoOf(from)}&to=${isoOf(to)}`
    return ask<Task[]>('GET', `/${kind}/series/occurrences?${window}`)
      .filter(({seriesId}) => seriesId === id)
      .map(({occurrenceAt, isVirtual, completedAt}) => ({
        at: Date.parse(occurrenceAt!),
        isVirtual,
        isOpen: !completedAt,
      }))
  }

  return (request: ServiceRequest, sender: Sender, carryOut: () => ServiceReply): ServiceReply => {
    const [, kind, id] = /^\/(tasks|events)\/series\/([^/]+)$/.exec(request.path) ?? []
    if (!kind || !id || request.method !== 'PATCH') return carryOut()
    const {device, triedAt} = sender
    const now = ledger.now()
    // What is today on a device whose clock is wrong may be tomorrow.
    const move = ledger.moveOf((request.body as {title?: unknown}).title)
    const end = Math.max(now + WATCHED_MS, move?.from ?? 0)
    const findOpen = () => instantsOf(kind, id, now + DAY_MS, end).filter(({isOpen}) => isOpen)
    const standing = findOpen()
    // One with a record of its own may stand where the series no longer leads.
    const before = standing.filter(({isVirtual}) => isVirtual).map(({at}) => at)
    const reply = carryOut()
    const last = changes.get(id)
    if (reply.status >= 300) return reply
    changes.set(id, {device, at: now})
    const name = sender.nameOf(id)
    if (last && last.device !== device && last.at > triedAt - UNHEARD_MS) {
      // Neither could know of the other's change, not even of a delete.
      for (const {at} of instantsOf(kind, id, now, now + SHOWN_MS))
        ledger.restore(`${name} ${isoOf(at)}`)
      return reply
    }
    const report = (what: string, at: number) =>
      ledger.report(`R10: ${device} ${what} ${name} of ${isoOf(at)} with a change of the series`)
    // A delete that waits for its answer goes along.
    const wanted = before.filter(at => !ledger.mayLeaveOut(`${name} ${isoOf(at)}`))
    if (!move) {
      const after = findOpen().map(({at}) => at)
      for (const at of after) if (!standing.some(one => one.at === at)) report('adds', at)
      for (const at of wanted) if (!after.includes(at)) report('loses', at)
      return reply
    }
    // Somebody else has moved it since this device looked, and the two moves are made one.
    if (!before.includes(move.from)) return reply
    const reach = Math.abs(move.to - move.from) + DAY_MS
    // Back at an earlier hour the series finds what was ticked there.
    const after = instantsOf(kind, id, now - reach, Math.max(end, move.to) + reach).map(
      ({at}) => at,
    )
    if (!after.includes(move.to)) report('does not move to its new time', move.to)
    // What would lie in the past comes at the end instead.
    const isOver = (at: number) => at + move.to - move.from < now + DAY_MS
    for (const at of wanted)
      if (!isOver(at) && !after.some(other => Math.abs(other - at) <= reach)) report('loses', at)
    return reply
  }
}
