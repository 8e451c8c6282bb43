/**
 * Simulates two devices of one account with the service, in one process with a virtual clock. The seed
 * determines all operations and faults, so a failing run is reproducible.
 */
import {createHash} from 'node:crypto'
import type {DataStore} from '@/data/createDataStore'
import {DAY_MS, MINUTE_MS} from '@/i18n/units'
import {createStoreWorld} from '../dataStore'
import {changeLinkedRecords} from './linkedRecords'
import {compareViews, viewOfDevice, viewOfService} from './compare'
import {createDevice} from './device'
import {chooseFaults, type Fault, planOutages, createSeededRandomFor} from './faults'
import {createIncidents} from './incidents'
import {createConsistencyChecker} from './consistencyChecker'
import {LONGEST_NEWS_DELAY_MS} from './network'
import {createObserver} from './observer'
import {
  changeAndDelete,
  changeMuch,
  changeSameNote,
  changeSubtaskAndDeleteTask,
  createProjectOffline,
  keepOwnVersion,
  runRandomOperation,
  takeOtherVersion,
} from './operations'
import {changeSameProject, runPlanningOperation as planSomething} from './planning'
import {changeRepeating, changeSameSeries} from './repeating'
import {type Operation, type Random, SECOND_MS} from './scene'
import {changeSameLists, createGuestsProject} from './sharedLists'
import {createSharedNoteSimulation} from './sharedNote'
import {shareProject} from './sharedProject'
import {restoreSomething} from './trash'

export interface SimulationOptions {
  operations?: number
  /** Numbers of the operations to skip. All others stay the same. */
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

const LONGEST_RETRY_MS = 11 * MINUTE_MS

/** Returns a random pause: users do several things within seconds, then nothing for minutes. */
function pauseAfter(random: Random) {
  const kind = random()
  if (kind < 0.6) return 1 + random() * 2 * SECOND_MS
  if (kind < 0.9) return 2 * SECOND_MS + random() * MINUTE_MS
  return MINUTE_MS + random() * 11 * MINUTE_MS
}

/** Operations that occur only with certain faults, and their probability. */
const SPECIAL_OPERATIONS: readonly (readonly [Fault, Operation, share: number])[] = [
  ['repeats', changeRepeating, 0.12],
  ['plans', planSomething, 0.12],
  ['trash', restoreSomething, 0.04],
  ['along', changeLinkedRecords, 0.15],
]

const JOURNEY_MS = 1.25 * DAY_MS
const OPERATIONS_ON_JOURNEY = 10
const LONG_QUEUE = 1000
const NIGHT_OF_SUMMER_TIME = '2025-03-29T23:00:00.000Z'
const TOKEN_LIFETIME_MS = 15 * MINUTE_MS

export async function simulate(
  seed: number,
  {operations = 300, without = new Set(), injectBug}: SimulationOptions = {},
): Promise<Run> {
  const faults = chooseFaults(seed)
  const world = createStoreWorld(
    {seed: `simulation ${seed}`, accessTokenLifetimeMs: 365 * DAY_MS},
    faults.has('clock') ? NIGHT_OF_SUMMER_TIME : undefined,
  )
  const {clock} = world
  const start = clock.now()
  const trace: string[] = []
  const log = (line: string) => {
    trace.push(`${new Date(clock.now()).toISOString().slice(5, 23)} ${line}`)
  }
  const checker = createConsistencyChecker(() => clock.now(), faults.has('badDisk'))
  let isHealed = false
  const has = (fault: Fault) => !isHealed && faults.has(fault)
  const observer = createObserver(world.service, world, checker, () => faults.has('viewer'))
  const isOutageAt = planOutages(seed, 2, start, start + 5 * DAY_MS)
  const isStrangeAt = planOutages(seed, 8, start, start + 5 * DAY_MS)
  const surroundings = {
    world,
    checker,
    observer,
    log,
    injectBug,
    has,
    isOutage: () => has('outage') && isOutageAt(clock.now()),
    isStrange: () => has('strange404') && isStrangeAt(clock.now()),
  }
  const addSimulatedDevice = (name: string, number: number) =>
    createDevice(name, {
      ...surroundings,
      account: world.signIn(world.email, name),
      seed: seed * 8 + number,
      hasNoSocket: number === 2 && faults.has('noSocket'),
    })
  const devices = [addSimulatedDevice('phone', 1), addSimulatedDevice('tablet', 2)]
  const together = faults.has('together') ? createSharedNoteSimulation(world, checker) : null

  const shared = faults.has('viewer') ? shareProject(world, log) : null
  if (faults.has('lists')) createGuestsProject(world)
  const homeZone = process.env.TZ

  const check = () => devices.forEach(device => device.check())
  const pass = (ms: number) => clock.advance(Math.floor(ms), check)
  const hasProblem = () => checker.problems.length > 0

  const incidents = createIncidents({
    clock,
    devices,
    checker,
    together,
    guest: faults.has('otherAccount') ? world.signIn('peter@example.com') : null,
    log,
    check,
    pass,
  })

  /**
   * In one of twenty runs a device is offline for more than a day. `getOfflinePause` returns the resulting
   * pause.
   */
  const plan = createSeededRandomFor(seed, 7)
  const offlineFrom = faults.has('cut') && plan() < 0.1 ? Math.floor(plan() * 280) : Infinity
  const offlineDevice = devices[plan() < 0.5 ? 0 : 1]!
  const longQueueAt = faults.has('longQueue')
    ? Math.floor(createSeededRandomFor(seed, 10)() * 280)
    : -1
  let reconnect = () => {}
  function getOfflinePause(number: number) {
    if (number === offlineFrom) {
      log(`${offlineDevice.name} is offline for more than a day`)
      reconnect = offlineDevice.network.cut('both')
    }
    if (number === offlineFrom + OPERATIONS_ON_JOURNEY) reconnect()
    const isAway = number >= offlineFrom && number < offlineFrom + OPERATIONS_ON_JOURNEY
    return isAway ? JOURNEY_MS / OPERATIONS_ON_JOURNEY : undefined
  }

  async function perform(number: number) {
    const random = createSeededRandomFor(seed, 4, number)
    const device = devices[random() < 0.5 ? 0 : 1]!
    const chance = random()
    const happens = (fault: Fault, share: number) => faults.has(fault) && random() < share

    if (!without.has(number)) {
      if (happens('viewer', 0.05)) shared!.changeRole()
      if (happens('cut', 0.1)) await incidents.cutFor(device, random() * 10 * SECOND_MS, random)
      let done: string
      if (happens('sameNote', 0.025)) {
        done = await incidents.whileApart(random, () => changeSameNote(devices, random, checker))
      } else if (happens('plans', 0.02)) {
        done = await incidents.whileApart(random, () => changeSameProject(devices, random, checker))
      } else if (happens('lists', 0.05)) {
        done = await incidents.whileApart(random, () => changeSameLists(devices, random, checker))
      } else if (happens('undoneDelete', 0.015)) {
        done = await changeAndDelete(device, random, checker)
        await pass(random() * 4 * SECOND_MS)
        device.undoDelete()
      } else if (happens('viewer', 0.03)) {
        const heal = device.network.cut('both')
        done = await changeSubtaskAndDeleteTask(device, random, checker)
        // The delete can be undone for five seconds, and is rejected after that.
        await pass(6 * SECOND_MS)
        if (random() < 0.5) shared!.setRole('viewer')
        heal()
      } else if (happens('offlineProject', 0.003)) {
        const heal = device.network.cut('both')
        done = await createProjectOffline(device, random, checker)
        await pass(random() * 5 * MINUTE_MS)
        heal()
      } else if (together && happens('together', 0.15)) {
        done = await incidents.writeTogether(device, random)
      } else if (happens('badDisk', 0.01)) {
        done = await incidents.changeOnFullDisk(device, random)
      } else if (happens('repeats', 0.02)) {
        const other = devices.find(one => one !== device)!
        done = await changeSameSeries({device, random, checker}, other, pass)
      } else {
        const [, operation = runRandomOperation] =
          SPECIAL_OPERATIONS.find(([fault, , share]) => happens(fault, share)) ?? []
        done = await operation({device, random, checker}).catch((error: unknown) => {
          checker.report(`${device.name} refuses an operation: ${String(error)}`)
          return 'is refused'
        })
      }
      log(`${number} ${device.name} ${done}`)
      check()
      if (device.core.get().pendingDelete && chance < 0.1) {
        await pass(random() * 4 * SECOND_MS)
        if (device.undoDelete()) log(`${device.name} takes the delete back`)
      }
      if (happens('kill', 1 / 40)) await incidents.restart(device, random)
      if (happens('tabs', 1 / 20))
        await incidents.changeTab(device, createSeededRandomFor(seed, 11, number))
      if (happens('lock', 1 / 40)) await incidents.restart(device, random)
      if (happens('otherAccount', 1 / 80)) await incidents.lend(device, random)
      if (happens('clock', 1 / 30)) incidents.shiftTime(device, random)
      if (happens('journey', 1 / 30)) await incidents.fly(random)
      if (number === longQueueAt) {
        const heal = device.network.cut('both')
        log(`${number} ${device.name} ${await changeMuch(device, random, checker, LONG_QUEUE)}`)
        await pass(random() * 5 * MINUTE_MS)
        heal()
      }
    }
    await pass(getOfflinePause(number) ?? pauseAfter(createSeededRandomFor(seed, 5, number)))
  }

  async function answerAllConflicts(random: Random) {
    for (let round = 0; round < 40; round += 1) {
      const open = devices.filter(({core}) => core.get().outbox.some(item => item.conflict))
      if (open.length === 0) return
      for (const device of open) {
        const {conflict, outbox} = device.core.get()
        if (!conflict?.remote) {
          device.data.openSyncConflict('note', outbox.find(item => item.conflict)!.localId)
        } else if (random() < 0.5) keepOwnVersion(device, checker)
        else takeOtherVersion(device, checker)
      }
      await pass(MINUTE_MS)
    }
    checker.report('R1: a conflict can’t be settled')
  }

  async function finish() {
    isHealed = true
    shared?.setRole('editor')
    for (const device of devices) {
      device.network.heal()
      device.clock.set(clock.now())
      device.setAppState('active')
    }
    world.control.setAccessTokenLifetime({})
    log('everything works again')
    if (faults.has('oddNews')) {
      // Lost or outdated messages can only be detected by fetching the lists.
      await pass(LONGEST_NEWS_DELAY_MS)
      for (const {data} of devices) void data.refreshAll()
    }
    together?.openAgain(devices)
    await pass(3 * SECOND_MS + LONGEST_RETRY_MS)
    for (const {name, core} of devices) {
      const {outbox} = core.get()
      for (const item of outbox) {
        // Edits made after a conflict wait until it is resolved.
        if (outbox.some(({conflict, localId}) => conflict && localId === item.localId)) continue
        checker.report(
          `R6: ${name} still waits to ${item.operation} ${item.localId}: ${item.error}`,
        )
      }
    }
    await answerAllConflicts(createSeededRandomFor(seed, 6))
    // Without a websocket the device receives remote changes only when it fetches the lists.
    if (faults.has('noSocket')) void devices[1]!.data.refreshAll()
    await pass(MINUTE_MS)
    checker.checkNothingLost()
    together?.check()

    const newcomer = addSimulatedDevice('new device', 3)
    await newcomer.start()
    await pass(MINUTE_MS)
    const service = viewOfService(world, clock.now())
    checker.checkStaysDeleted([...service.keys()].map(name => name.slice(name.indexOf(' ') + 1)))
    for (const device of [...devices, newcomer]) {
      for (const difference of compareViews(viewOfDevice(device), service)) {
        checker.report(`R4: ${device.name} ${difference}`)
      }
    }
    newcomer.kill()
  }

  if (faults.has('expiry')) world.control.setAccessTokenLifetime({ms: TOKEN_LIFETIME_MS})
  for (const device of devices) await device.start()
  await pass(SECOND_MS)
  for (let number = 0; number < operations && !hasProblem(); number += 1) await perform(number)
  if (!hasProblem()) await finish()
  for (const device of devices) {
    together?.end(device, {isKilled: true})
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
