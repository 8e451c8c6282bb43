/**
 * Records all user changes, the service's writes and what the devices show, and reports violations of these
 * rules:
 * - R1: no change is lost, reverted or sent by another device.
 * - R2: no record exists twice.
 * - R3: changes are sent in order, and never with local IDs.
 * - R4: in the end all devices show the records of the service.
 * - R5: after a newer value, a device never shows an older one that it wrote.
 * - R6: in the end every outbox is empty.
 * - R7: accounts are separate, and a locked app sends nothing.
 * - R8: the outbox survives a restart.
 * - R9: deleted records stay deleted.
 * - R10: a change of a series affects only the intended occurrences.
 * Every value is written only once, so it identifies the change that wrote it.
 */
import type {RecordKind, Reminder, WorkspacePhase} from '@/data/types'
import {DAY_MS} from '@/i18n/units'

export type Values = Record<string, unknown>

/** The fields that users change, by kind of record. */
const WRITTEN_FIELDS: Record<RecordKind, readonly string[]> = {
  task: ['title', 'completedAt', 'scheduledAt', 'deadline', 'description'],
  note: ['title', 'text'],
  event: ['title', 'location', 'start'],
  workspace: ['name', 'icon'],
}

/** Treats each phase as a separate field: requests contain all phases, but several users edit them. */
export const getPhaseFields = (phases: readonly WorkspacePhase[] = []): Values =>
  Object.fromEntries(phases.map(({id, title}) => [`phase ${id}`, title]))

/** Treats each reminder (one per kind) and each guest as a separate field. */
const getListFields = ({reminders, attendees}: Values): Values => ({
  ...Object.fromEntries(
    ((reminders ?? []) as Reminder[])
      .filter(({kind}) => kind !== 'after')
      .map(({kind, offsetMinutes, remindAt}) => [
        `reminder ${kind}`,
        kind === 'before' ? offsetMinutes : remindAt,
      ]),
  ),
  ...Object.fromEntries(((attendees ?? []) as string[]).map(id => [`guest ${id}`, id])),
})

const isListField = (field: string) => /^(phase|reminder|guest) /.test(field)

/** Returns the values that users wrote into a record. */
export const getWrittenValues = (kind: RecordKind, record: Values): Values => ({
  ...Object.fromEntries(WRITTEN_FIELDS[kind].map(field => [field, record[field]])),
  ...getPhaseFields(record.phases as WorkspacePhase[] | undefined),
  ...getListFields(record),
})

/**
 * Returns a name that identifies a record during the whole run. The IDs of events, workspaces and occurrences
 * change, so a label that is never edited is used for them.
 */
export function getRecordName(kind: RecordKind, record: Values): string {
  if (kind === 'workspace') return String(record.goal)
  const label = String(record.description)
  if (record.seriesId && record.occurrenceAt) {
    return `${label} ${new Date(record.occurrenceAt as string).toISOString()}`
  }
  return kind === 'event' ? label : String(record.id)
}

/** Returns the name of the series for an occurrence, and the given name for other records. */
const getSeriesName = (name: string) => name.replace(/ \d{4}-\d\d-\d\dT[\d:.]+Z$/, '')
const instantOf = (name: string) => Date.parse(name.slice(getSeriesName(name).length).trim())

/** Compares only the day, because the series may have moved to another time. */
const isSameOccurrence = (one: string, other: string) =>
  getSeriesName(one) === getSeriesName(other) &&
  Math.abs(instantOf(one) - instantOf(other)) < DAY_MS

interface Change {
  order: number
  device: string
  name: string
  field: string
  value: string
  at: number
  /** False if the change may be lost, for example because the app was killed before saving it. */
  isCertain: boolean
  /** Time at which the service permanently refused the change. */
  refusedAt?: number
  /** The browser tab was left before the response to this change, and the other tab doesn't wait for it. */
  isFromLeftTab?: boolean
}

interface SeriesMove {
  from: number
  to: number
}

/** The parent of each record. */
export type Parents = ReadonlyMap<string, string>

interface Delete {
  device: string
  /** Names of all records deleted together. */
  names: readonly string[]
  parents: Parents
  at: number
  /**
   * `mustStayDeleted`: records that must stay deleted. `mayExist`: occurrences that may exist although their
   * series is in `mustStayDeleted`.
   */
  mustStayDeleted: Set<string>
  mayExist: Set<string>
  /** The response was lost, so the device shows the records again. Only the final state is checked. */
  isResponseLost?: boolean
}

/**
 * Changes made this shortly before the app is killed may be lost. With a failing storage it takes longer,
 * because writes are retried after a second.
 */
const UNSAVED_MS = 100
const UNSAVED_ON_FAILING_STORAGE_MS = 5000
/** A delete is committed after the undo period. */
const UNDO_MS = 5000
/** A response can take this long. */
const MAX_RESPONSE_MS = 30_000

export function createConsistencyChecker(now: () => number, hasFailingStorage = false) {
  const unsavedMs = hasFailingStorage ? UNSAVED_ON_FAILING_STORAGE_MS : UNSAVED_MS
  const problems: string[] = []
  const changes: Change[] = []
  /** Changes by record, field and value. */
  const changesByValue = new Map<string, Change>()
  const values = new Set<string>()
  /** Values accepted by the service, by record and field, in order. */
  const accepted = new Map<string, {value: unknown; device: string; at: number}[]>()
  /** When each guest of an event was first invited. Guests are never removed. */
  const guests = new Map<string, Map<string, number>>()
  const highestAccepted = new Map<string, number>()
  const highestShown = new Map<string, number>()
  /**
   * Changes that a device may have sent but not saved before it was killed. It continues with the values
   * before them.
   */
  const unsavedOrders = new Map<string, number>()
  /** The devices that deleted each record. */
  const deletedByDevices = new Map<string, Set<string>>()
  const deletes: Delete[] = []
  /** Refused deletes, which a device may send again before it receives the refusal. */
  const refusedDeletes = new Set<string>()
  /** When the service last deleted each record. */
  const deletedOnServiceAt = new Map<string, number>()
  /** The parent of each task on the service. */
  const parentsOnService = new Map<string, unknown>()
  /** Older values that a user chose again, by field and value. */
  const allowedOldValues = new Set<string>()
  const moves = new Map<unknown, SeriesMove>()
  let count = 0

  const report = (problem: string) => {
    if (!problems.includes(problem)) problems.push(problem)
  }
  const placeOf = ({name, field}: Pick<Change, 'name' | 'field'>) => `${name} / ${field}`
  const findChange = (name: string, field: string, value: unknown) =>
    changesByValue.get(`${placeOf({name, field})} ${String(value)}`)
  const isDeletedByDevice = (name: string) =>
    [name, getSeriesName(name)].some(one => (deletedByDevices.get(one)?.size ?? 0) > 0)
  const isDeleted = (name: string) =>
    isDeletedByDevice(name) || [name, getSeriesName(name)].some(one => deletedOnServiceAt.has(one))
  /** Returns whether the record may be missing because of a delete that wasn't undone. */
  const mayBeMissing = (name: string) =>
    [...deletedByDevices].some(([deleted, {size}]) => size > 0 && isSameOccurrence(deleted, name))
  const mustBeGone = ({mustStayDeleted, mayExist}: Delete, name: string) =>
    mustStayDeleted.has(name) || (mustStayDeleted.has(getSeriesName(name)) && !mayExist.has(name))
  const isAccepted = (change: Change) =>
    (accepted.get(placeOf(change)) ?? []).some(({value}) => String(value) === change.value)
  /** Marks changes as possibly lost. */
  function markUncertain(matches: (one: Change) => boolean) {
    for (const change of changes.filter(matches)) {
      change.isCertain = false
      highestShown.delete(`${change.device}: ${placeOf(change)}`)
    }
  }
  /** Allows deleted records to exist. */
  function allowExistence(names: readonly string[], matches: (one: Delete) => boolean) {
    for (const one of deletes.filter(matches)) {
      for (const name of names) {
        one.mustStayDeleted.delete(name)
        one.mayExist.add(name)
      }
    }
  }

  /** Records that the device may not have received the last refusals. It then sends the changes again. */
  function recordLostResponses(device: string) {
    for (const change of changes)
      if (change.device === device && (change.refusedAt ?? 0) > now() - MAX_RESPONSE_MS)
        change.refusedAt = undefined
  }

  return {
    problems,
    report,
    now,
    recordLostResponses,

    /** Returns a unique value. */
    newValue: (what: string) => `${what} ${(count += 1)}`,

    /** Records a user's change. `isCertain` is false while only the service can apply it. */
    recordChange(device: string, name: string, fields: Values, isCertain = true): Change[] {
      // A late message can restore a record that was deleted here, and the user can edit it again.
      allowExistence([name], one => one.device === device)
      const own = Object.entries(fields).map(([field, value]) => ({
        order: (count += 1),
        device,
        name,
        field,
        value: String(value),
        at: now(),
        isCertain,
      }))
      for (const one of own) {
        // Reopening a task sets null, which doesn't identify the change.
        if (one.value !== 'null') changesByValue.set(`${placeOf(one)} ${one.value}`, one)
        values.add(one.value)
      }
      changes.push(...own)
      return own
    },

    /** Records that the user discarded the device's unsent changes. */
    recordDiscard(device: string, name: string) {
      markUncertain(change => change.device === device && change.name === name)
    },

    /** Allows the values of a version that the user chose in a conflict, although they may be old. */
    allowOldValues(record: object) {
      for (const field of WRITTEN_FIELDS.note)
        allowedOldValues.add(`${field} ${String((record as Values)[field])}`)
    },

    /** Records that the service permanently refused a request. */
    recordRefusal(device: string, name: string, request: {isDelete: boolean; body: unknown}) {
      const names = new Set([name])
      if (request.isDelete) {
        for (const one of deletes) {
          if (one.device !== device || !one.names.includes(name)) continue
          // The request for a subtask doesn't concern a later delete of its parent.
          const refused = one.names[0] === name ? one.names : [name]
          for (const deleted of refused) {
            names.add(deleted)
            one.mustStayDeleted.delete(deleted)
            // Records created and deleted before they were sent aren't restored.
            if (accepted.has(placeOf({name: deleted, field: 'title'}))) {
              deletedByDevices.get(deleted)?.delete(device)
            }
          }
          refusedDeletes.add(name)
        }
      }
      // Changes made before a delete aren't sent.
      const body = (request.body ?? {}) as Values & {phases?: WorkspacePhase[]}
      const sent = request.isDelete
        ? null
        : new Set(
            Object.values({...body, ...getPhaseFields(body.phases), ...getListFields(body)}).map(
              String,
            ),
          )
      for (const change of changes) {
        const matches =
          change.device === device && names.has(change.name) && (sent?.has(change.value) ?? true)
        if (!matches || isAccepted(change)) continue
        // This change replaced earlier unsent ones.
        for (const earlier of changes) {
          const isReplaced = earlier.device === device && placeOf(earlier) === placeOf(change)
          if (isReplaced && earlier.order < change.order) earlier.isCertain = false
        }
        change.isCertain = false
        change.refusedAt = sent === null ? undefined : now()
        highestShown.delete(`${device}: ${placeOf(change)}`)
      }
    },

    recordDelete(device: string, names: readonly string[], parents: Parents = new Map()) {
      deletes.push({
        device,
        names,
        parents,
        at: now(),
        mustStayDeleted: new Set(names),
        mayExist: new Set(),
      })
      for (const name of names) {
        deletedByDevices.set(name, (deletedByDevices.get(name) ?? new Set()).add(device))
      }
    },
    recordUndo(device: string, names: readonly string[]) {
      for (const name of names) deletedByDevices.get(name)?.delete(device)
      allowExistence(names, one => one.device === device)
    },
    /** Records that a user restored the record from the trash. Changes made after its deletion are lost. */
    recordRestore(name: string) {
      allowExistence([name], () => true)
      if (!deletedOnServiceAt.delete(name)) return
      markUncertain(change => change.name === name && !isAccepted(change))
      // Another user may have restored older values between two deletes.
      for (const place of highestShown.keys())
        if (place.includes(`: ${name} / `)) highestShown.delete(place)
    },
    recordParent: (name: string, parentId: unknown) => void parentsOnService.set(name, parentId),
    /**
     * Subtasks of a task that the service has already deleted aren't deleted by this request. A subtask created below a
     * deleted task is a top-level task on the service, even after that task is restored.
     */
    recordDeleteRequest(device: string, name: string) {
      for (const {names, parents, mustStayDeleted} of deletes.filter(
        one => one.device === device,
      )) {
        const isKept = (one: string): boolean => {
          const parent = parents.get(one)
          if (parent === undefined) return false
          const isTopLevel = parentsOnService.get(one) === null
          return isTopLevel || deletedOnServiceAt.has(parent) || isKept(parent)
        }
        if (names[0] === name) for (const one of names) if (isKept(one)) mustStayDeleted.delete(one)
      }
    },
    /**
     * Records that the device reported a failed delete and shows the records again. If the service did delete
     * them and only the response was lost, they must still be deleted in the end.
     */
    recordFailedDelete(device: string) {
      for (const one of deletes) {
        if (one.device !== device) continue
        const doneAt = Math.max(...one.names.map(name => deletedOnServiceAt.get(name) ?? 0))
        if (doneAt < one.at) one.mustStayDeleted.clear()
        else if (doneAt > now() - MAX_RESPONSE_MS) one.isResponseLost = true
      }
    },

    /** Records that the app was killed: its last changes may not have been saved. */
    recordKill(device: string) {
      recordLostResponses(device)
      for (const one of deletes)
        if (one.device === device && one.at > now() - UNDO_MS - unsavedMs)
          one.mustStayDeleted.clear()
      for (const change of changes) {
        if (change.device !== device) continue
        if (change.at <= now() - unsavedMs) continue
        change.isCertain = false
        const shown = `${device}: ${placeOf(change)}`
        const kept = changes.filter(
          one => one.isCertain && `${one.device}: ${placeOf(one)}` === shown,
        )
        highestShown.set(shown, kept.at(-1)?.order ?? 0)
        unsavedOrders.set(shown, change.order)
      }
    },

    /** Unconfirmed changes of the previous tab may arrive later than those of the next one. */
    recordTabChange(device: string) {
      for (const change of changes)
        if (change.device === device && !change.isCertain && !isAccepted(change))
          change.isFromLeftTab = true
    },

    /** Records values that the service stored because of a request from this device. */
    recordAccepted(
      device: string,
      name: string,
      written: Values,
      {isNote = false, knownAt = now()} = {},
    ) {
      // A change from a device that doesn't know of the delete restores the record.
      if (deletedOnServiceAt.has(name)) allowExistence([name], one => one.device !== device)
      for (const [guest, at] of guests.get(name) ?? []) {
        if (guest in written) continue
        if (at <= knownAt) report(`R1: ${device} took ${guest} off ${name}`)
        // The guest was invited between another device's read and write.
        guests.get(name)!.delete(guest)
      }
      for (const field of Object.keys(written)) {
        if (!field.startsWith('guest ')) continue
        const known = guests.get(name) ?? new Map<string, number>()
        if (!known.has(field)) guests.set(name, known.set(field, now()))
      }
      const acceptedAt = (field: string) => accepted.get(placeOf({name, field})) ?? []
      // Notes are sent in full, so old values can be sent together with new ones.
      const mayRepeatOldValues =
        isNote &&
        Object.entries(written).some(([field, own]) =>
          acceptedAt(field).every(({value}) => value !== own),
        )
      for (const [field, value] of Object.entries(written)) {
        const place = placeOf({name, field})
        const earlierAccepted = accepted.get(place) ?? []
        if (earlierAccepted.at(-1)?.value === value) continue
        accepted.set(place, [...earlierAccepted, {value, device, at: now()}])
        const key = `${field} ${String(value)}`
        const change = findChange(name, field, value)
        if (!values.has(String(value)) && /^\w+ \d+$/.test(String(value))) {
          report(`Unknown value “${String(value)}” sent by ${device}`)
        }
        // A change of a deleted record restores it with the values that the device knows.
        if (!change || allowedOldValues.has(key) || deletedOnServiceAt.has(name)) continue
        // Lists are fetched before they are sent, so they can lack changes made in between.
        if (isListField(field) && earlierAccepted.some(({at}) => at > knownAt)) continue
        if (change.refusedAt !== undefined && !mayRepeatOldValues)
          report(`R1: ${device} sent “${String(value)}” again, which had been refused`)
        const own = `${device}: ${place}`
        if (change.order < (unsavedOrders.get(own) ?? 0)) continue
        unsavedOrders.delete(own)
        if (change.device !== device) {
          report(`R1: ${device} restored “${String(value)}”, which ${change.device} had written`)
        }
        const sentBefore = earlierAccepted.find(one => one.value === value && one.device === device)
        // The first change of an occurrence takes two requests: one creates its record, the other changes that.
        const isSecondRequest =
          name !== getSeriesName(name) && sentBefore && sentBefore.at > now() - MAX_RESPONSE_MS
        const isRepeated = sentBefore && !isSecondRequest
        if (isRepeated && earlierAccepted.at(-1)!.device !== device && !mayRepeatOldValues) {
          report(`R1: ${device} sent “${String(value)}” again, over a newer ${field} of ${name}`)
        }
        if (change.isFromLeftTab) continue
        const highest = highestAccepted.get(own) ?? 0
        if (change.order < highest)
          report(`R3: ${device} sent “${String(value)}” after a newer one`)
        highestAccepted.set(own, Math.max(highest, change.order))
      }
    },
    /** Records that a change with this title moves all occurrences of a series by the same distance. */
    recordSeriesMove: (title: string, move: SeriesMove) => void moves.set(title, move),
    findSeriesMove: (title: unknown) => moves.get(title),
    recordServiceDelete: (name: string) => void deletedOnServiceAt.set(name, now()),
    isDeletedOnService: (name: string) => deletedOnServiceAt.has(name),
    mayBeMissing,
    mayDelete: (name: string) =>
      isDeletedByDevice(name) || refusedDeletes.has(name) || mayBeMissing(name),

    /** Returns whether the record was deleted on this device and can't be restored any more. */
    isGone: (device: string, name: string) =>
      deletes.some(
        one =>
          one.device === device &&
          !one.isResponseLost &&
          one.at < now() - UNDO_MS &&
          mustBeGone(one, name),
      ),

    /** Checks a record that a device shows. */
    checkShown(device: string, kind: RecordKind, record: Values) {
      const name = getRecordName(kind, record)
      if (deletedOnServiceAt.has(name)) return
      for (const [field, value] of Object.entries(getWrittenValues(kind, record))) {
        // A list from another device may just have been in flight with older values.
        const change = isListField(field) ? undefined : findChange(name, field, value)
        if (change?.device !== device || allowedOldValues.has(`${field} ${change.value}`)) continue
        const place = `${device}: ${name} / ${field}`
        const highest = highestShown.get(place) ?? 0
        if (change.order < highest) {
          report(`R5: ${device} shows “${change.value}” again, its older ${field} of ${name}`)
        }
        // Uncertain changes may disappear again.
        if (change.isCertain) highestShown.set(place, Math.max(highest, change.order))
      }
    },

    /** `names` are the names of all records on the service at the end. */
    checkStaysDeleted(names: Iterable<string>) {
      for (const name of names) {
        const earlier = deletes.find(one => mustBeGone(one, name))
        if (earlier) report(`R9: ${earlier.device} deleted ${name}, and it is there`)
      }
    },

    /** Checks that the service has accepted every change, or a newer one of the same device. */
    checkNothingLost() {
      const places = new Map<string, Change[]>()
      for (const change of changes) {
        const place = `${change.device}: ${placeOf(change)}`
        places.set(place, [...(places.get(place) ?? []), change])
      }
      for (const deviceChanges of places.values()) {
        const last = deviceChanges.findLast(({isCertain}) => isCertain)
        if (!last || isDeleted(last.name)) continue
        if (!deviceChanges.some(change => change.order >= last.order && isAccepted(change))) {
          report(`R1: ${last.device} lost “${last.value}”, its ${last.field} of ${last.name}`)
        }
      }
    },
  }
}

export type ConsistencyChecker = ReturnType<typeof createConsistencyChecker>
