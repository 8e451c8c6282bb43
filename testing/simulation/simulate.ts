/**
 * Two devices of one account and the service, in one process and on one clock. The seed decides what
 * people do, what breaks and when, so a run that fails can be repeated.
 */
import {createHash} from 'node:crypto'
import type {DataStore} from '@/data/store/createDataStore'
import type {Workspace} from '@/data/types'
import {createStoreWorld} from '../dataStore'
import {compareViews, viewOfDevice, viewOfService} from './compare'
import {createDevice, type Device, SHARED_PROJECT} from './device'
import {chooseFaults, type Fault, planOutages, randomFor} from './faults'
import {createLedger} from './ledger'
import {LONGEST_NEWS_DELAY_MS} from './network'
import {createObserver} from './observer'
import {changeSameProject, plan as planSomething} from './planning'
import {changeRepeating, changeSameSeries} from './repeating'
import {restoreSomething} from './trash'
import {
  changeAndDelete,
  changeMuch,
  changeSameNote,
  createProjectOffline,
  keepOwnVersion,
  operate,
  renameLate,
  takeOtherVersion,
} from './operations'
import {type Operation, pick, type Random} from './scene'
import {createNoteTogether} from './sharedNote'

export interface SimulationOptions {
  operations?: number
  /** Operations that are left out, by number; everything else stays where it is. */
  without?: ReadonlySet<number>
  /** Puts a bug into each store. */
  plant?: (store: DataStore) => void
}

export interface Run {
  seed: number
  faults: Fault[]
  /** What didn't hold, with the rule that says so. Empty when all is well. */
  problems: string[]
  /** What happened, in order. */
  trace: string[]
  /** The same for two runs in which exactly the same happened. */
  digest: string
}

const SECOND = 1000
const MINUTE = 60 * SECOND
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR
const LONGEST_RETRY_MS = 11 * MINUTE

/** People do several things within a few seconds, and then nothing for minutes. */
function pauseAfter(random: Random) {
  const kind = random()
  if (kind < 0.6) return 1 + random() * 2 * SECOND
  if (kind < 0.9) return 2 * SECOND + random() * MINUTE
  return MINUTE + random() * 11 * MINUTE
}

/** What people do only in some runs, and how often there. */
const SPECIAL_OPERATIONS: readonly (readonly [Fault, Operation, share: number])[] = [
  ['repeats', changeRepeating, 0.12],
  ['plans', planSomething, 0.12],
  ['trash', restoreSomething, 0.04],
]

type Role = 'editor' | 'viewer'

/** Somebody else's project, in which the user works, too. */
function shareProject(world: ReturnType<typeof createStoreWorld>) {
  const owner = world.signIn('olga@example.com')
  const {id} = owner.request<Workspace>('POST', '/workspaces', {
    name: 'Shared',
    goal: SHARED_PROJECT,
  })
  const path = `/workspace-sharing/access/${id}`
  const {inviteUrl} = owner.request<{inviteUrl: string}>('POST', `${path}/invites`, {
    role: 'editor',
  })
  world.request('POST', `/workspace-sharing/invites/${inviteUrl.split('/').at(-1)}/accept`)
  return {
    setRole: (role: Role) => owner.request('PATCH', `${path}/members/${world.userId}`, {role}),
  }
}

const JOURNEY_MS = 1.25 * DAY
const OPERATIONS_ON_JOURNEY = 10
const LONG_QUEUE = 1000
const NIGHT_OF_SUMMER_TIME = '2025-03-29T23:00:00.000Z'
const ZONES = ['Europe/Berlin', 'America/New_York', 'Asia/Kolkata', 'Pacific/Auckland']
const TOKEN_LIFETIME_MS = 15 * MINUTE

export async function simulate(
  seed: number,
  {operations = 300, without = new Set(), plant}: SimulationOptions = {},
): Promise<Run> {
  const faults = chooseFaults(seed)
  const world = createStoreWorld(
    {seed: `simulation ${seed}`, accessTokenLifetimeMs: 365 * DAY},
    faults.has('clock') ? NIGHT_OF_SUMMER_TIME : undefined,
  )
  const {clock} = world
  const start = clock.now()
  const trace: string[] = []
  const log = (line: string) => {
    trace.push(`${new Date(clock.now()).toISOString().slice(5, 23)} ${line}`)
  }
  const ledger = createLedger(() => clock.now(), faults.has('badDisk'))
  let isHealed = false
  const has = (fault: Fault) => !isHealed && faults.has(fault)
  const observer = createObserver(world.service, world, ledger, () => faults.has('viewer'))
  const isOutageAt = planOutages(seed, 2, start, start + 5 * DAY)
  const isStrangeAt = planOutages(seed, 8, start, start + 5 * DAY)
  const surroundings = {
    world,
    ledger,
    observer,
    log,
    plant,
    has,
    isOutage: () => has('outage') && isOutageAt(clock.now()),
    isStrange: () => has('strange404') && isStrangeAt(clock.now()),
  }
  const join = (name: string, number: number) =>
    createDevice(name, {
      ...surroundings,
      account: world.signIn(world.email, name),
      seed: seed * 8 + number,
    })
  const devices = [join('phone', 1), join('tablet', 2)]
  const together = faults.has('together') ? createNoteTogether(world, ledger) : null

  const shared = faults.has('viewer') ? shareProject(world) : null
  const homeZone = process.env.TZ
  let role: Role = 'editor'
  function changeRole(next: Role) {
    if (!shared || role === next) return
    role = next
    shared.setRole(next)
    log(`the user becomes ${next} of the shared project`)
  }

  const check = () => devices.forEach(device => device.check())
  const pass = (ms: number) => clock.advance(Math.floor(ms), check)
  const hasProblem = () => ledger.problems.length > 0

  async function restart(device: Device, random: Random) {
    await waitAMoment(random)
    log(`${device.name} is killed`)
    together?.end(device, {isKilled: true})
    device.kill()
    await pass(random() < 0.7 ? random() * 5 * SECOND : random() * 10 * MINUTE)
    log(`${device.name} starts`)
    await device.start()
    check()
    if (!device.isLocked()) return
    await pass(random() * 5 * MINUTE)
    log(`${device.name} is unlocked`)
    await during(device.unlock())
  }

  /** Lets time go on until this has ended. */
  async function during(work: Promise<unknown>) {
    let isOver = false
    const end = () => void (isOver = true)
    work.then(end, end)
    while (!isOver) await pass(SECOND)
    await work
  }

  const guest = faults.has('otherAccount') ? world.signIn('peter@example.com') : null
  async function lend(device: Device, random: Random) {
    log(`${device.name} is lent to ${guest!.email}`)
    together?.end(device)
    await during(device.lendTo(guest!, () => pass(random() * 5 * MINUTE)))
    await device.openAccount()
    log(`${device.name} is back`)
    check()
  }

  function shiftTime(device: Device, random: Random) {
    const shift = Math.round((2 * random() - 1) * DAY)
    device.clock.set(clock.now() + shift)
    process.env.TZ = pick(ZONES, random)
    log(`the clock of ${device.name} is ${shift} ms off, in ${process.env.TZ}`)
  }

  /** Queued changes may come along, but nobody waits for an answer as long as a flight takes. */
  async function fly(random: Random) {
    await pass(2 * HOUR)
    process.env.TZ = pick(ZONES, random)
    log(`the user is in ${process.env.TZ}`)
  }

  async function changeTab(device: Device, random: Random) {
    await waitAMoment(random)
    const isAsleep = random() < 0.2
    log(`${device.name} goes on in its other tab${isAsleep ? ', while the first sleeps' : ''}`)
    const left = device.data
    together?.end(device)
    await during(device.changeTab({isAsleep}))
    check()
    if (random() < 0.7) return
    // What was pressed there a moment ago becomes an edit only now, and for that the tab is taken up again.
    const edit = renameLate(device, left, ledger)
    await during(device.changeTab())
    log(`${device.name} ${await edit} in the tab that was left`)
    check()
  }

  /** Whatever is under way then is somewhere in between. */
  async function waitAMoment(random: Random) {
    await pass(random() < 0.5 ? random() * 60 : 0)
    for (let count = random() * 100; count > 0; count -= 1) await Promise.resolve()
  }

  async function cutFor(device: Device, ms: number, random: Random) {
    const direction = (['in', 'out', 'both'] as const)[Math.floor(random() * 3)]!
    log(`${device.name} is cut off (${direction}) for ${Math.round(ms)} ms`)
    clock.setTimeout(device.network.cut(direction), ms)
  }

  /** In one of twenty runs a device is offline for more than a day. Returns how long that makes this pause. */
  const plan = randomFor(seed, 7)
  const departure = faults.has('cut') && plan() < 0.1 ? Math.floor(plan() * 280) : Infinity
  const traveller = devices[plan() < 0.5 ? 0 : 1]!
  const rush = faults.has('longQueue') ? Math.floor(randomFor(seed, 10)() * 280) : -1
  let arrive = () => {}
  function travel(number: number) {
    if (number === departure) {
      log(`${traveller.name} is offline for more than a day`)
      arrive = traveller.network.cut('both')
    }
    if (number === departure + OPERATIONS_ON_JOURNEY) arrive()
    const isAway = number >= departure && number < departure + OPERATIONS_ON_JOURNEY
    return isAway ? JOURNEY_MS / OPERATIONS_ON_JOURNEY : undefined
  }

  /** Neither device hears of what the other does. */
  async function whileApart(random: Random, act: () => Promise<string>) {
    const heal = devices.map(({network}) => network.cut('both'))
    const done = await act()
    await pass(random() * MINUTE)
    for (const end of heal) end()
    return done
  }

  /** Now and then without a connection, in a page that the system ends before there is one again. */
  async function writeTogether(
    note: ReturnType<typeof createNoteTogether>,
    device: Device,
    random: Random,
  ) {
    if (random() < 0.7) return note.write(device, random)
    const heal = device.network.cut('both')
    const done = note.write(device, random)
    await pass(3 * SECOND)
    note.end(device, {isKilled: true})
    heal()
    return `${done} without a connection`
  }

  /** The device is all that has the change, and has to write it once there is room. */
  async function changeOnFullDisk(device: Device, random: Random) {
    const heal = device.network.cut('both')
    device.isDiskFull = true
    const done = await operate({device, random, ledger})
    await pass(500)
    device.isDiskFull = false
    await pass(10 * SECOND)
    await restart(device, random)
    heal()
    return `${done}, with a full disk`
  }

  async function perform(number: number) {
    const random = randomFor(seed, 4, number)
    const device = devices[random() < 0.5 ? 0 : 1]!
    const chance = random()
    const happens = (fault: Fault, share: number) => faults.has(fault) && random() < share

    if (!without.has(number)) {
      if (happens('viewer', 0.05)) changeRole(role === 'editor' ? 'viewer' : 'editor')
      if (happens('cut', 0.1)) await cutFor(device, random() * 10 * SECOND, random)
      let done: string
      if (happens('sameNote', 0.025)) {
        done = await whileApart(random, () => changeSameNote(devices, random, ledger))
      } else if (happens('plans', 0.02)) {
        done = await whileApart(random, () => changeSameProject(devices, random, ledger))
      } else if (happens('undoneDelete', 0.015)) {
        done = await changeAndDelete(device, random, ledger)
        await pass(random() * 4 * SECOND)
        device.undoDelete()
      } else if (happens('offlineProject', 0.003)) {
        const heal = device.network.cut('both')
        done = await createProjectOffline(device, random, ledger)
        await pass(random() * 5 * MINUTE)
        heal()
      } else if (together && happens('together', 0.15)) {
        done = await writeTogether(together, device, random)
      } else if (happens('badDisk', 0.01)) {
        done = await changeOnFullDisk(device, random)
      } else if (happens('repeats', 0.02)) {
        const other = devices.find(one => one !== device)!
        done = await changeSameSeries({device, random, ledger}, other, pass)
      } else {
        const [, operation = operate] =
          SPECIAL_OPERATIONS.find(([fault, , share]) => happens(fault, share)) ?? []
        done = await operation({device, random, ledger}).catch((error: unknown) => {
          ledger.report(`${device.name} refuses an operation: ${String(error)}`)
          return 'is refused'
        })
      }
      log(`${number} ${device.name} ${done}`)
      check()
      if (device.core.get().pendingDelete && chance < 0.1) {
        await pass(random() * 4 * SECOND)
        if (device.undoDelete()) log(`${device.name} takes the delete back`)
      }
      if (happens('kill', 1 / 40)) await restart(device, random)
      if (happens('tabs', 1 / 20)) await changeTab(device, randomFor(seed, 11, number))
      if (happens('lock', 1 / 40)) await restart(device, random)
      if (happens('otherAccount', 1 / 80)) await lend(device, random)
      if (happens('clock', 1 / 30)) shiftTime(device, random)
      if (happens('journey', 1 / 30)) await fly(random)
      if (number === rush) {
        const heal = device.network.cut('both')
        log(`${number} ${device.name} ${await changeMuch(device, random, ledger, LONG_QUEUE)}`)
        await pass(random() * 5 * MINUTE)
        heal()
      }
    }
    await pass(travel(number) ?? pauseAfter(randomFor(seed, 5, number)))
  }

  async function answerAllConflicts(random: Random) {
    for (let round = 0; round < 40; round += 1) {
      const open = devices.filter(({core}) => core.get().outbox.some(item => item.conflict))
      if (open.length === 0) return
      for (const device of open) {
        const {conflict, outbox} = device.core.get()
        if (!conflict?.remote) {
          device.data.openSyncConflict('note', outbox.find(item => item.conflict)!.localId)
        } else if (random() < 0.5) keepOwnVersion(device, ledger)
        else takeOtherVersion(device, ledger)
      }
      await pass(MINUTE)
    }
    ledger.report('R1: a conflict can’t be settled')
  }

  async function finish() {
    isHealed = true
    changeRole('editor')
    for (const device of devices) {
      device.network.heal()
      device.clock.set(clock.now())
      device.setAppState('active')
    }
    world.control.setAccessTokenLifetime({})
    log('everything works again')
    if (faults.has('oddNews')) {
      // Of news that never came, or was overtaken, only a look at the lists can tell.
      await pass(LONGEST_NEWS_DELAY_MS)
      for (const {data} of devices) void data.refreshAll()
    }
    together?.openAgain(devices)
    await pass(3 * SECOND + LONGEST_RETRY_MS)
    for (const {name, core} of devices) {
      const {outbox} = core.get()
      for (const item of outbox) {
        // What is typed on after a conflict waits with it.
        if (outbox.some(({conflict, localId}) => conflict && localId === item.localId)) continue
        ledger.report(`R6: ${name} still waits to ${item.operation} ${item.localId}: ${item.error}`)
      }
    }
    await answerAllConflicts(randomFor(seed, 6))
    await pass(MINUTE)
    ledger.checkNothingLost()
    together?.check()

    const newcomer = join('new device', 3)
    await newcomer.start()
    await pass(MINUTE)
    const service = viewOfService(world, clock.now())
    ledger.checkStaysDeleted([...service.keys()].map(name => name.slice(name.indexOf(' ') + 1)))
    for (const device of [...devices, newcomer]) {
      for (const difference of compareViews(viewOfDevice(device), service)) {
        ledger.report(`R4: ${device.name} ${difference}`)
      }
    }
    newcomer.kill()
  }

  if (faults.has('expiry')) world.control.setAccessTokenLifetime({ms: TOKEN_LIFETIME_MS})
  for (const device of devices) await device.start()
  await pass(SECOND)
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
    problems: ledger.problems,
    trace,
    digest: createHash('sha1').update(trace.join('\n')).digest('hex'),
  }
}
