import {MINUTE_MS} from '@/i18n/units'
import {createSeededRandom} from '../dataStore'

/** The faults that a run can contain. */
const FAULTS = {
  lostRequest: 'a request never arrives',
  lostReply: 'the service carries a request out, but its reply is lost',
  lateReply: 'a reply comes up to 30 s late, after younger ones',
  outage: 'the service answers 500 or 503 for up to two minutes',
  sameNote: 'both devices change a note while they can’t reach the service',
  kill: 'the app is killed while it waits or writes',
  cut: 'the network is cut for a moment, in one direction or both, or for more than a day',
  undoneDelete: 'a delete is undone after the queue has been sent',
  offlineProject: 'a project with tasks, subtasks, a note and a series is made offline',
  strange404: 'something on the way says for up to two minutes that there is nothing',
  viewer: 'the user may only look at a shared project for a while',
  tabs: 'the app is open in two tabs of one browser, and used in both',
  wrongReply: 'a reply names no record, or another one',
  oddNews: 'news of a change comes twice, late or never, and a snapshot after younger news',
  badDisk: 'the device’s storage refuses to write',
  clock: 'a device’s clock jumps by up to a day, and the user travels while the hour changes',
  longQueue: 'a thousand changes wait for a connection',
  expiry: 'access tokens end every quarter of an hour, and are not always renewed at once',
  lock: 'the app starts behind a PIN',
  otherAccount: 'somebody else uses the device for a while',
  repeats: 'occurrences are ticked and moved, and whole series, too',
  plans: 'deadlines, the hours of events and the phases of projects change',
  trash: 'what was deleted is taken out of the trash',
  journey: 'the user travels from zone to zone',
  together: 'both devices write in one shared note',
  along: 'repeating tasks have subtasks, and what repeats moves into other projects',
  lists: 'both devices change the reminders and guests of one record, and move it',
  noSocket: 'one device never gets a websocket connection',
  partialNews: 'messages about a record hold only the fields that have changed',
} as const

export type Fault = keyof typeof FAULTS

/**
 * Probabilities of faults that are chosen independently, so that adding one doesn't change the others of a
 * seed.
 */
const INDEPENDENT_SHARES: Partial<Record<Fault, number>> = {
  tabs: 0.3,
  wrongReply: 0.25,
  oddNews: 0.25,
  badDisk: 0.25,
  clock: 0.1,
  longQueue: 0.01,
  expiry: 0.15,
  lock: 0.15,
  otherAccount: 0.1,
  repeats: 0.25,
  plans: 0.3,
  trash: 0.2,
  journey: 0.15,
  together: 0.2,
  along: 0.25,
  lists: 0.3,
  noSocket: 0.1,
  partialNews: 0.3,
}
const names = (Object.keys(FAULTS) as Fault[]).filter(name => !(name in INDEPENDENT_SHARES))

/** Runs with these faults use the app's real session; all others have one that never expires. */
export const SESSION_FAULTS: readonly Fault[] = ['expiry', 'lock', 'otherAccount']

/** Returns a separate random number generator for each purpose, so that one doesn't affect another. */
export function createSeededRandomFor(seed: number, ...place: number[]) {
  let mixed = seed | 0
  for (const part of place) mixed = Math.imul(mixed ^ part, 0x9e3779b1) ^ (mixed >>> 15)
  return createSeededRandom(mixed)
}

/** Chooses a random half of the faults, so that rare combinations occur. */
export function chooseFaults(seed: number): ReadonlySet<Fault> {
  const random = createSeededRandomFor(seed, 1)
  const shuffled = names
    .map(name => ({name, at: random()}))
    .toSorted((one, other) => one.at - other.at)
  const count = Math.floor(names.length / 2) + (random() < 0.5 ? 1 : 0)
  const chosen = new Set<Fault>(shuffled.slice(0, count).map(({name}) => name))
  Object.entries(INDEPENDENT_SHARES).forEach(([name, share], at) => {
    if (createSeededRandomFor(seed, 9 + at)() < share) chosen.add(name as Fault)
  })
  return chosen
}

interface Span {
  from: number
  to: number
}

const isWithin = (spans: readonly Span[], time: number) =>
  spans.some(({from, to}) => from <= time && time < to)

/** Plans an outage of up to two minutes in every five. */
export function planOutages(seed: number, place: number, from: number, to: number) {
  const random = createSeededRandomFor(seed, place)
  const outages: Span[] = []
  for (let start = from; start < to; start += 5 * MINUTE_MS) {
    const at = start + random() * 3 * MINUTE_MS
    outages.push({from: at, to: at + random() * 2 * MINUTE_MS})
  }
  return (time: number) => isWithin(outages, time)
}
