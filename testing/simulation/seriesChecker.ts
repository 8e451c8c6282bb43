/** Checks the effect of each series update on its future occurrences. */
import type {TestDevice} from '../../service/testing'
import type {ServiceReply, ServiceRequest} from '../../service/types'
import type {Task} from '@/data/types'
import {DAY_MS} from '@/i18n/units'
import type {ConsistencyChecker} from './consistencyChecker'

const WATCHED_MS = 6 * 7 * DAY_MS
/** The app shows occurrences up to this far ahead, and they can be deleted there. */
const SHOWN_MS = 366 * DAY_MS
/** Maximum time until a device knows of a remote change. */
const MAX_UNAWARE_MS = 65_000

interface Sender {
  device: string
  triedAt: number
  /** Returns the series' label. */
  getRecordName: (id: string) => string | undefined
}

const isoOf = (time: number) => new Date(time).toISOString()

export function createSeriesChecker({request: fetch}: TestDevice, checker: ConsistencyChecker) {
  /** The last change of each series. */
  const changes = new Map<string, {device: string; at: number}>()

  function fetchOccurrences(kind: string, id: string, from: number, to: number) {
    const window = `from=${isoOf(from)}&to=${isoOf(to)}`
    return fetch<Task[]>('GET', `/${kind}/series/occurrences?${window}`)
      .filter(({seriesId}) => seriesId === id)
      .map(({occurrenceAt, isVirtual, completedAt}) => ({
        at: Date.parse(occurrenceAt!),
        isVirtual,
        isOpen: !completedAt,
      }))
  }

  return (
    request: ServiceRequest,
    sender: Sender,
    handleRequest: () => ServiceReply,
  ): ServiceReply => {
    const [, kind, id] = /^\/(tasks|events)\/series\/([^/]+)$/.exec(request.path) ?? []
    if (!kind || !id || request.method !== 'PATCH') return handleRequest()
    const {device, triedAt} = sender
    const now = checker.now()
    // Starts tomorrow, because a device's clock may be wrong.
    const move = checker.findSeriesMove((request.body as {title?: unknown}).title)
    const end = Math.max(now + WATCHED_MS, move?.from ?? 0)
    const findOpen = () =>
      fetchOccurrences(kind, id, now + DAY_MS, end).filter(({isOpen}) => isOpen)
    const occurrencesBefore = findOpen()
    // Excludes stored occurrences, which can be on days that aren't in the rule.
    const before = occurrencesBefore.filter(({isVirtual}) => isVirtual).map(({at}) => at)
    const reply = handleRequest()
    const last = changes.get(id)
    if (reply.status >= 300) return reply
    changes.set(id, {device, at: now})
    const name = sender.getRecordName(id)
    if (last && last.device !== device && last.at > triedAt - MAX_UNAWARE_MS) {
      // Neither device knew of the other's change or deletes.
      for (const {at} of fetchOccurrences(kind, id, now, now + SHOWN_MS))
        checker.recordRestore(`${name} ${isoOf(at)}`)
      return reply
    }
    const report = (what: string, at: number) =>
      checker.report(`R10: ${device} ${what} ${name} of ${isoOf(at)} with a change of the series`)
    // Occurrences with an unconfirmed delete may disappear.
    const expected = before.filter(at => !checker.mayBeMissing(`${name} ${isoOf(at)}`))
    if (!move) {
      const after = findOpen().map(({at}) => at)
      for (const at of after) if (!occurrencesBefore.some(one => one.at === at)) report('adds', at)
      for (const at of expected) if (!after.includes(at)) report('loses', at)
      return reply
    }
    // Another device has moved the series meanwhile, so this move starts from another time.
    if (!before.includes(move.from)) return reply
    const reach = Math.abs(move.to - move.from) + DAY_MS
    // Includes completed occurrences: a series moved back may already have had one at the new time.
    const after = fetchOccurrences(kind, id, now - reach, Math.max(end, move.to) + reach).map(
      ({at}) => at,
    )
    // The user may have deleted the occurrence while the move was waiting for its response.
    const isDeleted = checker.mayBeMissing(`${name} ${isoOf(move.from)}`)
    if (!after.includes(move.to) && !isDeleted) report('does not move to its new time', move.to)
    // Occurrences that would be in the past are appended at the end.
    const isPast = (at: number) => at + move.to - move.from < now + DAY_MS
    for (const at of expected)
      if (!isPast(at) && !after.some(other => Math.abs(other - at) <= reach)) report('loses', at)
    return reply
  }
}
