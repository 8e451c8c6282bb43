import {MINUTE_MS} from '@/i18n/units'
import {createSeededRandom} from '../dataStore'

/** Network and device faults, and rare user actions, that a run can contain. */
const FAULTS = {
  lostRequest: 'a request is lost',
  lostReply: 'the service applies a request, but its response is lost',
  lateReply: 'a response arrives up to 30 s late, after newer ones',
  outage: 'the service returns 500 or 503 for up to two minutes',
  sameNote: 'both devices edit the same note offline',
  kill: 'the app is killed during a request or a write to storage',
  connectionLoss: 'requests, responses or both are lost for seconds, or for more than a day',
  undoneDelete: 'a delete is undone after the outbox was sent',
  offlineProject: 'a project with tasks, subtasks, a note and a series is created offline',
  proxy404: 'a proxy returns 404 for up to two minutes',
  viewerRole: 'the user is temporarily only a viewer of a shared project',
  tabs: 'the app is used in two tabs of one browser',
  wrongResponseId: 'a response has no record ID, or that of another record',
  unreliableMessages:
    'messages are repeated, delayed or lost, and snapshots arrive after newer messages',
  failingStorage: 'writes to the device’s storage fail',
  wrongClock: 'a device’s clock is wrong by up to a day, during the change to summer time',
  longQueue: 'the outbox contains a thousand changes',
  tokenExpiry: 'access tokens expire every 15 minutes, and renewing them can fail',
  pinLock: 'the app is locked with a PIN when it starts',
  otherUser: 'another user signs in on the device temporarily',
  series: 'occurrences are completed and moved, and series are changed',
  planning: 'deadlines, event times and project phases change',
  trash: 'deleted records are restored from the trash',
  timeZoneChange: 'the time zone changes',
  sharedNotes: 'both devices have the same notes open in the editor',
  linkedRecords: 'recurring tasks get subtasks, and series move to other projects',
  sharedLists: 'both devices change the reminders or guests of the same record',
  noSocket: 'one device never gets a websocket connection',
  partialMessages: 'messages about a record contain only the changed fields',
} as const

export type Fault = keyof typeof FAULTS

/**
 * Probability of each fault that is chosen independently of the others, so that adding one doesn't change
 * which faults existing seeds have.
 */
const INDEPENDENT_SHARES: Partial<Record<Fault, number>> = {
  tabs: 0.3,
  wrongResponseId: 0.25,
  unreliableMessages: 0.25,
  failingStorage: 0.25,
  wrongClock: 0.1,
  longQueue: 0.01,
  tokenExpiry: 0.15,
  pinLock: 0.15,
  otherUser: 0.1,
  series: 0.25,
  planning: 0.3,
  trash: 0.2,
  timeZoneChange: 0.15,
  sharedNotes: 0.2,
  linkedRecords: 0.25,
  sharedLists: 0.3,
  noSocket: 0.1,
  partialMessages: 0.3,
}
const names = (Object.keys(FAULTS) as Fault[]).filter(name => !(name in INDEPENDENT_SHARES))

/** Runs with these faults use the app's real session; all others have one that never expires. */
export const SESSION_FAULTS: readonly Fault[] = ['tokenExpiry', 'pinLock', 'otherUser']

/**
 * Returns a separate random number generator for each purpose, which is identified by numbers. Additional
 * random numbers for one purpose then don't change those for another.
 */
export function createSeededRandomFor(seed: number, ...purpose: number[]) {
  let mixed = seed | 0
  for (const part of purpose) mixed = Math.imul(mixed ^ part, 0x9e3779b1) ^ (mixed >>> 15)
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

/**
 * Plans one outage per five minutes, each up to two minutes long. Returns whether one is active at a time.
 */
export function planOutages(seed: number, purpose: number, from: number, to: number) {
  const random = createSeededRandomFor(seed, purpose)
  const outages: Span[] = []
  for (let start = from; start < to; start += 5 * MINUTE_MS) {
    const at = start + random() * 3 * MINUTE_MS
    outages.push({from: at, to: at + random() * 2 * MINUTE_MS})
  }
  return (time: number) => isWithin(outages, time)
}
