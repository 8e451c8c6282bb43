/** Incidents that affect the devices: restarts, lost connections, changes of time zone or user. */
import {DAY_MS, HOUR_MS, MINUTE_MS} from '@/i18n/units'
import type {TestDevice} from '../../service/testing'
import type {Device, World} from './device'
import type {ConsistencyChecker} from './consistencyChecker'
import {runRandomOperation, renameLate} from './operations'
import {pickRandom, type Random, SECOND_MS} from './scene'
import type {createSharedNoteSimulation} from './sharedNote'

const ZONES = ['Europe/Berlin', 'America/New_York', 'Asia/Kolkata', 'Pacific/Auckland']

interface Surroundings {
  clock: World['clock']
  devices: readonly Device[]
  checker: ConsistencyChecker
  /** The notes that both devices edit; null in runs without them. */
  together: ReturnType<typeof createSharedNoteSimulation> | null
  /** Another user who sometimes uses a device. */
  guest: TestDevice | null
  log: (line: string) => void
  /** Checks the records that each device shows. */
  check: () => void
  pass: (ms: number) => Promise<void>
}

export function createIncidents({
  clock,
  devices,
  checker,
  together,
  guest,
  log,
  check,
  pass,
}: Surroundings) {
  /** Advances the clock until the promise has settled. */
  async function advanceUntilSettled(work: Promise<unknown>) {
    let isSettled = false
    const end = () => void (isSettled = true)
    work.then(end, end)
    while (!isSettled) await pass(SECOND_MS)
    await work
  }

  /** Waits for a random moment, to interrupt operations at any point. */
  async function waitAMoment(random: Random) {
    await pass(random() < 0.5 ? random() * 60 : 0)
    for (let count = random() * 100; count > 0; count -= 1) await Promise.resolve()
  }

  async function restart(device: Device, random: Random) {
    await waitAMoment(random)
    log(`${device.name} is killed`)
    together?.end(device, {isKilled: true})
    device.kill()
    await pass(random() < 0.7 ? random() * 5 * SECOND_MS : random() * 10 * MINUTE_MS)
    log(`${device.name} starts`)
    await device.start()
    check()
    if (!device.isLocked()) return
    await pass(random() * 5 * MINUTE_MS)
    log(`${device.name} is unlocked`)
    await advanceUntilSettled(device.unlock())
  }

  async function lend(device: Device, random: Random) {
    log(`${device.name} is lent to ${guest!.email}`)
    together?.end(device)
    await advanceUntilSettled(device.lendTo(guest!, () => pass(random() * 5 * MINUTE_MS)))
    await device.openAccount()
    log(`${device.name} is back`)
    check()
  }

  function shiftTime(device: Device, random: Random) {
    const shift = Math.round((2 * random() - 1) * DAY_MS)
    device.clock.set(clock.now() + shift)
    process.env.TZ = pickRandom(ZONES, random)
    log(`the clock of ${device.name} is ${shift} ms off, in ${process.env.TZ}`)
  }

  /** Changes the time zone after two hours, which is longer than any response takes. */
  async function fly(random: Random) {
    await pass(2 * HOUR_MS)
    process.env.TZ = pickRandom(ZONES, random)
    log(`the user is in ${process.env.TZ}`)
  }

  async function changeTab(device: Device, random: Random) {
    await waitAMoment(random)
    const isAsleep = random() < 0.2
    log(`${device.name} goes on in its other tab${isAsleep ? ', while the first sleeps' : ''}`)
    const previousData = device.data
    together?.end(device)
    await advanceUntilSettled(device.changeTab({isAsleep}))
    check()
    if (random() < 0.7) return
    // An edit that becomes complete only after the tab was left must activate that tab again.
    const edit = renameLate(device, previousData, checker)
    await advanceUntilSettled(device.changeTab())
    log(`${device.name} ${await edit} in the tab that was left`)
    check()
  }

  async function cutFor(device: Device, ms: number, random: Random) {
    const direction = (['in', 'out', 'both'] as const)[Math.floor(random() * 3)]!
    log(`${device.name} is cut off (${direction}) for ${Math.round(ms)} ms`)
    clock.setTimeout(device.network.cut(direction), ms)
  }

  /** Disconnects both devices during an action. */
  async function whileApart(random: Random, act: () => Promise<string>) {
    const heal = devices.map(({network}) => network.cut('both'))
    const done = await act()
    await pass(random() * MINUTE_MS)
    for (const end of heal) end()
    return done
  }

  /** Edits the shared notes, sometimes offline in a page that is killed before it reconnects. */
  async function writeTogether(device: Device, random: Random) {
    const note = together!
    if (random() < 0.7) return note.write(device, random)
    const heal = device.network.cut('both')
    const done = note.write(device, random)
    await pass(3 * SECOND_MS)
    note.end(device, {isKilled: true})
    heal()
    return `${done} without a connection`
  }

  /** Makes an offline change while the disk is full. It must be saved once there is space. */
  async function changeOnFullDisk(device: Device, random: Random) {
    const heal = device.network.cut('both')
    device.isDiskFull = true
    const done = await runRandomOperation({device, random, checker})
    await pass(500)
    device.isDiskFull = false
    await pass(10 * SECOND_MS)
    await restart(device, random)
    heal()
    return `${done}, with a full disk`
  }

  return {
    restart,
    lend,
    shiftTime,
    fly,
    changeTab,
    cutFor,
    whileApart,
    writeTogether,
    changeOnFullDisk,
  }
}
