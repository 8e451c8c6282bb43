/**
 * What people did, what the service made of it and what the devices showed: the books that a simulated
 * run is checked against. Every value is written only once, so a value tells who wrote it, where and when.
 */
import type {RecordKind, Reminder, WorkspacePhase} from '@/data/types'
import {DAY_MS} from '@/i18n/units'

export type Values = Record<string, unknown>

/** The fields that people write into, by kind of record. */
const WRITTEN_FIELDS: Record<RecordKind, readonly string[]> = {
  task: ['title', 'completedAt', 'scheduledAt', 'deadline', 'description'],
  note: ['title', 'text'],
  event: ['title', 'location', 'start'],
  workspace: ['name', 'icon'],
}

/** Each phase counts for itself: its project's phases travel as one list, but several people change them. */
export const phaseFields = (phases: readonly WorkspacePhase[] = []): Values =>
  Object.fromEntries(phases.map(({id, title}) => [`phase ${id}`, title]))

/** So do reminders, of which there is one of each kind, and guests. */
const listFields = ({reminders, attendees}: Values): Values => ({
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

/** What people wrote into a record. */
export const writtenIn = (kind: RecordKind, record: Values): Values => ({
  ...Object.fromEntries(WRITTEN_FIELDS[kind].map(field => [field, record[field]])),
  ...phaseFields(record.phases as WorkspacePhase[] | undefined),
  ...listFields(record),
})

/**
 * A record's name in the books. Events and projects get their ids from the service, occurrences even
 * several in turn, so those are told by a label that nobody changes.
 */
export function nameOf(kind: RecordKind, record: Values): string {
  if (kind === 'workspace') return String(record.goal)
  const label = String(record.description)
  if (record.seriesId && record.occurrenceAt) {
    return `${label} ${new Date(record.occurrenceAt as string).toISOString()}`
  }
  return kind === 'event' ? label : String(record.id)
}

/** The series that an occurrence belongs to; any other record is its own. */
const wholeOf = (name: string) => name.replace(/ \d{4}-\d\d-\d\dT[\d:.]+Z$/, '')
const instantOf = (name: string) => Date.parse(name.slice(wholeOf(name).length).trim())

/** Its series may have moved to another hour since one of the names was read. */
const isSameOccurrence = (one: string, other: string) =>
  wholeOf(one) === wholeOf(other) && Math.abs(instantOf(one) - instantOf(other)) < DAY_MS

interface Change {
  order: number
  device: string
  name: string
  field: string
  value: string
  at: number
  /** The device has promised to keep it; otherwise it may or may not have been made. */
  isCertain: boolean
  /** Since then the service won't have it, and the user knows. */
  refusedAt?: number
  /** Asked for in a tab that was left before the service had answered: the other tab doesn't wait for it. */
  isLeftBehind?: boolean
}

interface SeriesMove {
  from: number
  to: number
}

/** By record, the one that it hangs below. */
export type Parents = ReadonlyMap<string, string>

interface Delete {
  device: string
  /** What was deleted together. */
  names: readonly string[]
  parents: Parents
  at: number
  /** Those that have to stay away, and occurrences that are there although their series is among those. */
  gone: Set<string>
  back: Set<string>
  /** The device took it for failed. From then on only what is there in the end counts. */
  isUnheard?: boolean
}

/** What was typed this short before a kill may be lost. A storage that refuses is asked again after a second. */
const UNSAVED_MS = 100
const UNSAVED_ON_BAD_DISK_MS = 5000
/** A delete is carried out when it can't be undone any more. */
const UNDO_MS = 5000
/** An answer may still be on its way for so long. */
const UNHEARD_MS = 30_000

export function createConsistencyChecker(now: () => number, hasBadDisk = false) {
  const unsavedMs = hasBadDisk ? UNSAVED_ON_BAD_DISK_MS : UNSAVED_MS
  const problems: string[] = []
  const changes: Change[] = []
  /** By record, field and value. */
  const made = new Map<string, Change>()
  const values = new Set<string>()
  /** By record and field, in the order in which the service took them. */
  const accepted = new Map<string, {value: unknown; device: string; at: number}[]>()
  /** When the guests of an event were first invited. Nobody takes them off again. */
  const guests = new Map<string, Map<string, number>>()
  const highestAccepted = new Map<string, number>()
  const highestShown = new Map<string, number>()
  /** What a device had sent, perhaps, but not kept when it was killed: it goes on with what was before. */
  const forgotten = new Map<string, number>()
  /** By record, the devices on which it was deleted. */
  const deletedHere = new Map<string, Set<string>>()
  const deletes: Delete[] = []
  /** The device may ask once more before it hears of that. */
  const refusedDeletes = new Set<string>()
  /** When the service last deleted something. */
  const deletedThere = new Map<string, number>()
  /** Values that somebody has chosen again, by field and value. */
  const chosen = new Set<string>()
  const moves = new Map<unknown, SeriesMove>()
  let count = 0

  const report = (problem: string) => {
    if (!problems.includes(problem)) problems.push(problem)
  }
  const placeOf = ({name, field}: Pick<Change, 'name' | 'field'>) => `${name} / ${field}`
  const findChange = (name: string, field: string, value: unknown) =>
    made.get(`${placeOf({name, field})} ${String(value)}`)
  const isDeletedHere = (name: string) =>
    [name, wholeOf(name)].some(one => (deletedHere.get(one)?.size ?? 0) > 0)
  const isDeleted = (name: string) =>
    isDeletedHere(name) || [name, wholeOf(name)].some(one => deletedThere.has(one))
  /** A delete that was undone says nothing. */
  const mayLeaveOut = (name: string) =>
    [...deletedHere].some(([deleted, {size}]) => size > 0 && isSameOccurrence(deleted, name))
  const isAway = ({gone, back}: Delete, name: string) =>
    gone.has(name) || (gone.has(wholeOf(name)) && !back.has(name))
  const isTaken = (change: Change) =>
    (accepted.get(placeOf(change)) ?? []).some(({value}) => String(value) === change.value)
  /** The device no longer has to keep these. */
  function release(isMeant: (one: Change) => boolean) {
    for (const change of changes.filter(isMeant)) {
      change.isCertain = false
      highestShown.delete(`${change.device}: ${placeOf(change)}`)
    }
  }
  /** These may be there again, or still. */
  function allow(names: readonly string[], isMeant: (one: Delete) => boolean) {
    for (const one of deletes.filter(isMeant)) {
      for (const name of names) {
        one.gone.delete(name)
        one.back.add(name)
      }
    }
  }

  return {
    problems,
    report,
    now,

    /** A value that nobody has used. */
    newValue: (what: string) => `${what} ${(count += 1)}`,

    /** Notes a person's change. `isCertain` is false while only the service can make it. */
    change(device: string, name: string, fields: Values, isCertain = true): Change[] {
      // Late news can bring back what was deleted here, and then somebody goes on with it.
      allow([name], one => one.device === device)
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
        // A tick taken away doesn't say when.
        if (one.value !== 'null') made.set(`${placeOf(one)} ${one.value}`, one)
        values.add(one.value)
      }
      changes.push(...own)
      return own
    },

    /** The person has chosen to give up what this device hadn't sent yet. */
    giveUp(device: string, name: string) {
      release(change => change.device === device && change.name === name)
    },

    /** Of two versions the person has taken the one with these values, old ones among them. */
    chooseAgain(record: object) {
      for (const field of WRITTEN_FIELDS.note)
        chosen.add(`${field} ${String((record as Values)[field])}`)
    },

    /** The service won't have what this request says, now or later. */
    refuse(device: string, name: string, request: {isDelete: boolean; body: unknown}) {
      const names = new Set([name])
      if (request.isDelete) {
        for (const one of deletes) {
          if (one.device !== device || !one.names.includes(name)) continue
          for (const deleted of one.gone) names.add(deleted)
          one.gone.clear()
          for (const deleted of one.names) {
            // What was made and deleted before the service heard of it doesn't come back with the rest.
            if (accepted.has(placeOf({name: deleted, field: 'title'}))) {
              deletedHere.get(deleted)?.delete(device)
            }
          }
          refusedDeletes.add(name)
        }
      }
      // Nobody sends what was changed before a delete.
      const body = (request.body ?? {}) as Values & {phases?: WorkspacePhase[]}
      const sent = request.isDelete
        ? null
        : new Set(
            Object.values({...body, ...phaseFields(body.phases), ...listFields(body)}).map(String),
          )
      for (const change of changes) {
        const isMeant =
          change.device === device && names.has(change.name) && (sent?.has(change.value) ?? true)
        if (!isMeant || isTaken(change)) continue
        // It has taken the place of what was typed before and hadn't left yet.
        for (const earlier of changes) {
          const isReplaced = earlier.device === device && placeOf(earlier) === placeOf(change)
          if (isReplaced && earlier.order < change.order) earlier.isCertain = false
        }
        change.isCertain = false
        change.refusedAt = sent === null ? undefined : now()
        highestShown.delete(`${device}: ${placeOf(change)}`)
      }
    },

    delete(device: string, names: readonly string[], parents: Parents = new Map()) {
      deletes.push({device, names, parents, at: now(), gone: new Set(names), back: new Set()})
      for (const name of names) {
        deletedHere.set(name, (deletedHere.get(name) ?? new Set()).add(device))
      }
    },
    undoDelete(device: string, names: readonly string[]) {
      for (const name of names) deletedHere.get(name)?.delete(device)
      allow(names, one => one.device === device)
    },
    /** Somebody took it out of the trash, as it was there: what came after its end had no place to go. */
    restore(name: string) {
      allow([name], () => true)
      if (!deletedThere.delete(name)) return
      release(change => change.name === name && !isTaken(change))
      // Between two deletes somebody may have brought it back with older words.
      for (const place of highestShown.keys())
        if (place.includes(`: ${name} / `)) highestShown.delete(place)
    },
    /** What was put below a record that is gone already doesn't go with it. */
    askToDelete(device: string, name: string) {
      for (const {names, parents, gone} of deletes.filter(one => one.device === device)) {
        const isAlone = (one: string): boolean => {
          const parent = parents.get(one)
          return parent !== undefined && (deletedThere.has(parent) || isAlone(parent))
        }
        if (names[0] === name) for (const one of names) if (isAlone(one)) gone.delete(one)
      }
    },
    /**
     * The device says that a delete has failed, and shows again what it was about. Where the service has just
     * carried it out and only the answer got lost, it has to stay away there all the same.
     */
    deleteFailed(device: string) {
      for (const one of deletes) {
        if (one.device !== device) continue
        const doneAt = Math.max(...one.names.map(name => deletedThere.get(name) ?? 0))
        if (doneAt < one.at) one.gone.clear()
        else if (doneAt > now() - UNHEARD_MS) one.isUnheard = true
      }
    },

    /** What was done on the device just before may not have reached its storage. */
    killed(device: string) {
      for (const one of deletes)
        if (one.device === device && one.at > now() - UNDO_MS - unsavedMs) one.gone.clear()
      for (const change of changes) {
        if (change.device !== device) continue
        if ((change.refusedAt ?? 0) > now() - UNHEARD_MS) change.refusedAt = undefined
        if (change.at <= now() - unsavedMs) continue
        change.isCertain = false
        const shown = `${device}: ${placeOf(change)}`
        const kept = changes.filter(
          one => one.isCertain && `${one.device}: ${placeOf(one)}` === shown,
        )
        highestShown.set(shown, kept.at(-1)?.order ?? 0)
        forgotten.set(shown, change.order)
      }
    },

    leaveTab(device: string) {
      for (const change of changes)
        if (change.device === device && !change.isCertain && !isTaken(change))
          change.isLeftBehind = true
    },

    /** The service holds these values of the record now, because of a request from that device. */
    accept(device: string, name: string, written: Values, {isNote = false, knownAt = now()} = {}) {
      // Who hadn't heard of a delete brings the record back with a change of it.
      if (deletedThere.has(name)) allow([name], one => one.device !== device)
      for (const [guest, at] of guests.get(name) ?? []) {
        if (guest in written) continue
        if (at <= knownAt) report(`R1: ${device} took ${guest} off ${name}`)
        // Invited between another device's read and its write.
        guests.get(name)!.delete(guest)
      }
      for (const field of Object.keys(written)) {
        if (!field.startsWith('guest ')) continue
        const known = guests.get(name) ?? new Map<string, number>()
        if (!known.has(field)) guests.set(name, known.set(field, now()))
      }
      const takenAt = (field: string) => accepted.get(placeOf({name, field})) ?? []
      // A note travels whole, so its older words may come along with new ones.
      const mayCarryOldWords =
        isNote &&
        Object.entries(written).some(([field, own]) =>
          takenAt(field).every(({value}) => value !== own),
        )
      for (const [field, value] of Object.entries(written)) {
        const place = placeOf({name, field})
        const taken = accepted.get(place) ?? []
        if (taken.at(-1)?.value === value) continue
        accepted.set(place, [...taken, {value, device, at: now()}])
        const key = `${field} ${String(value)}`
        const change = findChange(name, field, value)
        if (!values.has(String(value)) && /^\w+ \d+$/.test(String(value))) {
          report(`The books don’t know “${String(value)}”, which ${device} sent`)
        }
        // Whoever changes a deleted record brings it back as they know it.
        if (!change || chosen.has(key) || deletedThere.has(name)) continue
        // A list of phases is read before it is sent, and can't know what came in between.
        if (isListField(field) && taken.some(({at}) => at > knownAt)) continue
        if (change.refusedAt !== undefined && !mayCarryOldWords)
          report(`R1: ${device} sent “${String(value)}” again, which had been refused`)
        const own = `${device}: ${place}`
        if (change.order < (forgotten.get(own) ?? 0)) continue
        forgotten.delete(own)
        if (change.device !== device) {
          report(
            `R1: ${device} brought “${String(value)}” back, which ${change.device} had written`,
          )
        }
        const isRepeated = taken.some(one => one.value === value && one.device === device)
        if (isRepeated && taken.at(-1)!.device !== device && !mayCarryOldWords) {
          report(`R1: ${device} sent “${String(value)}” again, over a newer ${field} of ${name}`)
        }
        if (change.isLeftBehind) continue
        const highest = highestAccepted.get(own) ?? 0
        if (change.order < highest)
          report(`R3: ${device} sent “${String(value)}” after a newer one`)
        highestAccepted.set(own, Math.max(highest, change.order))
      }
    },
    /** With a change of this title all occurrences shall move as far as the opened one. */
    moveSeries: (title: string, move: SeriesMove) => void moves.set(title, move),
    moveOf: (title: unknown) => moves.get(title),
    deletedOnService: (name: string) => void deletedThere.set(name, now()),
    mayLeaveOut,
    mayDelete: (name: string) =>
      isDeletedHere(name) || refusedDeletes.has(name) || mayLeaveOut(name),

    /** Whether this was deleted on the device, for good. */
    isGone: (device: string, name: string) =>
      deletes.some(
        one =>
          one.device === device && !one.isUnheard && one.at < now() - UNDO_MS && isAway(one, name),
      ),

    /** A device shows this record. */
    show(device: string, kind: RecordKind, record: Values) {
      const name = nameOf(kind, record)
      if (deletedThere.has(name)) return
      for (const [field, value] of Object.entries(writtenIn(kind, record))) {
        // Another device's list of phases may just have been on its way with older ones.
        const change = isListField(field) ? undefined : findChange(name, field, value)
        if (change?.device !== device || chosen.has(`${field} ${change.value}`)) continue
        const place = `${device}: ${name} / ${field}`
        const highest = highestShown.get(place) ?? 0
        if (change.order < highest) {
          report(`R5: ${device} shows “${change.value}” again, its older ${field} of ${name}`)
        }
        // What may not have been kept can go again.
        if (change.isCertain) highestShown.set(place, Math.max(highest, change.order))
      }
    },

    /** `names` are those of all that the service has in the end. */
    checkStaysDeleted(names: Iterable<string>) {
      for (const name of names) {
        const earlier = deletes.find(one => isAway(one, name))
        if (earlier) report(`R9: ${earlier.device} deleted ${name}, and it is there`)
      }
    },

    /** Every change was taken by the service, unless a newer one of the same device took its place. */
    checkNothingLost() {
      const places = new Map<string, Change[]>()
      for (const change of changes) {
        const place = `${change.device}: ${placeOf(change)}`
        places.set(place, [...(places.get(place) ?? []), change])
      }
      for (const made of places.values()) {
        const last = made.findLast(({isCertain}) => isCertain)
        if (!last || isDeleted(last.name)) continue
        if (!made.some(change => change.order >= last.order && isTaken(change))) {
          report(`R1: ${last.device} lost “${last.value}”, its ${last.field} of ${last.name}`)
        }
      }
    },
  }
}

export type ConsistencyChecker = ReturnType<typeof createConsistencyChecker>
