/**
 * Simulates two devices of one account with the service, in one process with a virtual clock. The seed
 * determines all operations and faults, so a failing run is reproducible.
 */
import {createHash} from 'node:crypto'
import type {DataStore} from '@/data/createDataStore'
import {DAY_MS, MINUTE_MS} from '@/i18n/units'
import {createStoreWorld} from '../dataStore'
import {runLinkedRecordOperation} from './linkedRecords'
import {compareViews, getDeviceView, getServiceView} from './compare'
import {createDevice} from './device'
import {chooseFaults, type Fault, planOutages, createSeededRandomFor} from './faults'
import {createIncidents} from './incidents'
import {createConsistencyChecker} from './consistencyChecker'
import {MAX_MESSAGE_DELAY_MS} from './network'
import {createObserver} from './observer'
import {
  changeAndDelete,
  makeManyChanges,
  changeSameNote,
  changeSubtaskAndDeleteTask,
  createProjectOffline,
  keepLocalVersion,
  runRandomOperation,
  takeRemoteVersion,
} from './operations'
import {changeSameProject, runPlanningOperation} from './planning'
import {runSeriesOperation, changeSameSeries} from './repeating'
import {type Operation, type Random, SECOND_MS} from './scene'
import {changeSameRemindersOrGuests, createGuestsProject} from './sharedLists'
import {createOpenNotesSimulation} from './sharedNote'
import {shareProject} from './sharedProject'
import {restoreFromTrash} from './trash'

export interface SimulationOptions {
  operations?: number
  /** Numbers of the operations to skip. The others are unchanged. */
  without?: ReadonlySet<number>
  /** Adds a bug to each store. */
  injectBug?: (store: DataStore) => void
}

export interface Run {
  seed: number
  faults: Fault[]
  /** Violated rules, see consistencyChecker.ts. Empty if the run succeeded. */
  problems: string[]
  /** Log of all events. */
  trace: string[]
  /** Hash of the trace, to compare two runs. */
  digest: string
}

const MAX_RETRY_MS = 11 * MINUTE_MS

/** Returns a random pause: users do several things within seconds, then nothing for minutes. */
function pauseAfter(random: Random) {
  const kind = random()
  if (kind < 0.6) return 1 + random() * 2 * SECOND_MS
  if (kind < 0.9) return 2 * SECOND_MS + random() * MINUTE_MS
  return MINUTE_MS + random() * 11 * MINUTE_MS
}

/** Operations that occur only with certain faults, and their probability. */
const SPECIAL_OPERATIONS: readonly (readonly [Fault, Operation, share: number])[] = [
  ['series', runSeriesOperation, 0.12],
  ['planning', runPlanningOperation, 0.12],
  ['trash', restoreFromTrash, 0.04],
  ['linkedRecords', runLinkedRecordOperation, 0.15],
]

const LONG_OUTAGE_MS = 1.25 * DAY_MS
const OPERATIONS_IN_LONG_OUTAGE = 10
const LONG_QUEUE = 1000
const NIGHT_BEFORE_SUMMER_TIME = '2025-03-29T23:00:00.000Z'
const TOKEN_LIFETIME_MS = 15 * MINUTE_MS

export async function simulate(
  seed: number,
  {operations = 300, without = new Set(), injectBug}: SimulationOptions = {},
): Promise<Run> {
  const faults = chooseFaults(seed)
  const world = createStoreWorld(
    {seed: `simulation ${seed}`, accessTokenLifetimeMs: 365 * DAY_MS},
    faults.has('wrongClock') ? NIGHT_BEFORE_SUMMER_TIME : undefined,
  )
  const {clock} = world
  const start = clock.now()
  const trace: string[] = []
  const log = (line: string) => {
    trace.push(`${new Date(clock.now()).toISOString().slice(5, 23)} ${line}`)
  }
  const checker = createConsistencyChecker(() => clock.now(), faults.has('failingStorage'))
  let hasFaultsEnded = false
  const has = (fault: Fault) => !hasFaultsEnded && faults.has(fault)
  const observer = createObserver(world.service, world, checker, () => faults.has('viewerRole'))
  const isOutageAt = planOutages(seed, 2, start, start + 5 * DAY_MS)
  const isProxyFaultAt = planOutages(seed, 8, start, start + 5 * DAY_MS)
  const surroundings = {
    world,
    checker,
    observer,
    log,
    injectBug,
    has,
    isOutage: () => has('outage') && isOutageAt(clock.now()),
    isProxyFault: () => has('proxy404') && isProxyFaultAt(clock.now()),
  }
  const addSimulatedDevice = (name: string, number: number) =>
    createDevice(name, {
      ...surroundings,
      account: world.signIn(world.email, name),
      seed: seed * 8 + number,
      hasNoSocket: number === 2 && faults.has('noSocket'),
    })
  const devices = [addSimulatedDevice('phone', 1), addSimulatedDevice('tablet', 2)]
  const openNotes = faults.has('sharedNotes') ? createOpenNotesSimulation(world, checker) : null

  const shared = faults.has('viewerRole') ? shareProject(world, log) : null
  if (faults.has('sharedLists')) createGuestsProject(world)
  const homeZone = process.env.TZ

  const check = () => devices.forEach(device => device.check())
  const advance = (ms: number) => clock.advance(Math.floor(ms), check)
  const hasProblem = () => checker.problems.length > 0

  const incidents = createIncidents({
    clock,
    devices,
    checker,
    openNotes,
    guest: faults.has('otherUser') ? world.signIn('peter@example.com') : null,
    log,
    check,
    advance,
  })

  // In one of twenty runs a device is offline for more than a day.
  const plan = createSeededRandomFor(seed, 7)
  const offlineFrom =
    faults.has('connectionLoss') && plan() < 0.1 ? Math.floor(plan() * 280) : Infinity
  const offlineDevice = devices[plan() < 0.5 ? 0 : 1]!
  const longQueueAt = faults.has('longQueue')
    ? Math.floor(createSeededRandomFor(seed, 10)() * 280)
    : -1
  let endLongOutage = () => {}
  /** Returns the pause after an operation during that time, and undefined otherwise. */
  function getOfflinePause(number: number) {
    if (number === offlineFrom) {
      log(`${offlineDevice.name} is offline for more than a day`)
      endLongOutage = offlineDevice.network.disconnect('both')
    }
    if (number === offlineFrom + OPERATIONS_IN_LONG_OUTAGE) endLongOutage()
    const isOffline = number >= offlineFrom && number < offlineFrom + OPERATIONS_IN_LONG_OUTAGE
    return isOffline ? LONG_OUTAGE_MS / OPERATIONS_IN_LONG_OUTAGE : undefined
  }

  async function runOperation(number: number) {
    const random = createSeededRandomFor(seed, 4, number)
    const device = devices[random() < 0.5 ? 0 : 1]!
    const chance = random()
    /** Returns true with this probability if the run has the fault. */
    const happens = (fault: Fault, share: number) => faults.has(fault) && random() < share

    if (!without.has(number)) {
      if (happens('viewerRole', 0.05)) shared!.changeRole()
      if (happens('connectionLoss', 0.1))
        await incidents.disconnectFor(device, random() * 10 * SECOND_MS, random)
      let done: string
      if (happens('sameNote', 0.025)) {
        done = await incidents.whileDisconnected(random, () =>
          changeSameNote(devices, random, checker),
        )
      } else if (happens('planning', 0.02)) {
        done = await incidents.whileDisconnected(random, () =>
          changeSameProject(devices, random, checker),
        )
      } else if (happens('sharedLists', 0.05)) {
        done = await incidents.whileDisconnected(random, () =>
          changeSameRemindersOrGuests(devices, random, checker),
        )
      } else if (happens('undoneDelete', 0.015)) {
        done = await changeAndDelete(device, random, checker)
        await advance(random() * 4 * SECOND_MS)
        device.undoDelete()
      } else if (happens('viewerRole', 0.03)) {
        const reconnect = device.network.disconnect('both')
        done = await changeSubtaskAndDeleteTask(device, random, checker)
        // The delete can be undone for five seconds, and is rejected after that.
        await advance(6 * SECOND_MS)
        if (random() < 0.5) shared!.setRole('viewer')
        reconnect()
      } else if (happens('offlineProject', 0.003)) {
        const reconnect = device.network.disconnect('both')
        done = await createProjectOffline(device, random, checker)
        await advance(random() * 5 * MINUTE_MS)
        reconnect()
      } else if (openNotes && happens('sharedNotes', 0.15)) {
        done = await incidents.editOpenNotes(device, random)
      } else if (happens('failingStorage', 0.01)) {
        done = await incidents.changeOnFullDisk(device, random)
      } else if (happens('series', 0.02)) {
        const other = devices.find(one => one !== device)!
        done = await changeSameSeries({device, random, checker}, other, advance)
      } else {
        const [, operation = runRandomOperation] =
          SPECIAL_OPERATIONS.find(([fault, , share]) => happens(fault, share)) ?? []
        done = await operation({device, random, checker}).catch((error: unknown) => {
          checker.report(`${device.name} threw an error in an operation: ${String(error)}`)
          return 'fails'
        })
      }
      log(`${number} ${device.name} ${done}`)
      check()
      if (device.core.get().pendingDelete && chance < 0.1) {
        await advance(random() * 4 * SECOND_MS)
        if (device.undoDelete()) log(`${device.name} undoes the delete`)
      }
      if (happens('kill', 1 / 40)) await incidents.restart(device, random)
      if (happens('tabs', 1 / 20))
        await incidents.changeTab(device, createSeededRandomFor(seed, 11, number))
      if (happens('pinLock', 1 / 40)) await incidents.restart(device, random)
      if (happens('otherUser', 1 / 80)) await incidents.useAsGuest(device, random)
      if (happens('wrongClock', 1 / 30)) incidents.setWrongClock(device, random)
      if (happens('timeZoneChange', 1 / 30)) await incidents.changeTimeZone(random)
      if (number === longQueueAt) {
        const reconnect = device.network.disconnect('both')
        log(
          `${number} ${device.name} ${await makeManyChanges(device, random, checker, LONG_QUEUE)}`,
        )
        await advance(random() * 5 * MINUTE_MS)
        reconnect()
      }
    }
    await advance(getOfflinePause(number) ?? pauseAfter(createSeededRandomFor(seed, 5, number)))
  }

  async function resolveAllConflicts(random: Random) {
    for (let round = 0; round < 40; round += 1) {
      const open = devices.filter(({core}) => core.get().outbox.some(item => item.conflict))
      if (open.length === 0) return
      for (const device of open) {
        const {conflict, outbox} = device.core.get()
        if (!conflict?.remote) {
          device.data.openSyncConflict('note', outbox.find(item => item.conflict)!.localId)
        } else if (random() < 0.5) keepLocalVersion(device, checker)
        else takeRemoteVersion(device, checker)
      }
      await advance(MINUTE_MS)
    }
    checker.report('R1: a conflict can’t be resolved')
  }

  async function finish() {
    hasFaultsEnded = true
    shared?.setRole('editor')
    for (const device of devices) {
      device.network.reconnect()
      device.clock.set(clock.now())
      device.setAppState('active')
    }
    world.control.setAccessTokenLifetime({})
    log('all faults have ended')
    if (faults.has('unreliableMessages')) {
      // Lost or outdated messages can only be detected by fetching the lists.
      await advance(MAX_MESSAGE_DELAY_MS)
      for (const {data} of devices) void data.refreshAll()
    }
    openNotes?.openAgain(devices)
    await advance(3 * SECOND_MS + MAX_RETRY_MS)
    for (const {name, core} of devices) {
      const {outbox} = core.get()
      for (const item of outbox) {
        // Edits made after a conflict wait until it is resolved.
        if (outbox.some(({conflict, localId}) => conflict && localId === item.localId)) continue
        checker.report(`R6: ${name} has not sent ${item.operation} ${item.localId}: ${item.error}`)
      }
    }
    await resolveAllConflicts(createSeededRandomFor(seed, 6))
    // Saves the text of the shared note.
    world.service.tick()
    // Without a websocket the device receives remote changes only when it fetches the lists.
    if (faults.has('noSocket')) void devices[1]!.data.refreshAll()
    await advance(MINUTE_MS)
    checker.checkNothingLost()
    openNotes?.check()

    const newDevice = addSimulatedDevice('new device', 3)
    await newDevice.start()
    await advance(MINUTE_MS)
    const service = getServiceView(world, clock.now())
    checker.checkStaysDeleted([...service.keys()].map(name => name.slice(name.indexOf(' ') + 1)))
    for (const device of [...devices, newDevice]) {
      for (const difference of compareViews(getDeviceView(device), service)) {
        checker.report(`R4: ${device.name} ${difference}`)
      }
    }
    newDevice.kill()
  }

  if (faults.has('tokenExpiry')) world.control.setAccessTokenLifetime({ms: TOKEN_LIFETIME_MS})
  for (const device of devices) await device.start()
  await advance(SECOND_MS)
  for (let number = 0; number < operations && !hasProblem(); number += 1) await runOperation(number)
  if (!hasProblem()) await finish()
  for (const device of devices) {
    openNotes?.end(device, {isKilled: true})
    device.kill()
  }
  world.service.close()
  if (homeZone) process.env.TZ = homeZone
  return {
    seed,
    faults: [...faults],
    problems: checker.problems,
    trace,
    digest: createHash('sha1').update(trace.join('\n')).digest('hex'),
  }
}
