/** Incidents that affect the devices: restarts, lost connections, changes of time zone or user. */
import {DAY_MS, HOUR_MS, MINUTE_MS} from '@/i18n/units'
import type {TestDevice} from '../../service/testing'
import type {Device, World} from './device'
import type {ConsistencyChecker} from './consistencyChecker'
import {runRandomOperation, renameWithStaleData} from './operations'
import {pickRandom, type Random, SECOND_MS} from './scene'
import type {createOpenNotesSimulation} from './sharedNote'

const ZONES = ['Europe/Berlin', 'America/New_York', 'Asia/Kolkata', 'Pacific/Auckland']

interface Surroundings {
  clock: World['clock']
  devices: readonly Device[]
  checker: ConsistencyChecker
  /** The notes that are open in the editor on both devices; null in runs without them. */
  openNotes: ReturnType<typeof createOpenNotesSimulation> | null
  /** Another user who sometimes uses a device. */
  guest: TestDevice | null
  log: (line: string) => void
  /** Checks the records that each device shows. */
  check: () => void
  advance: (ms: number) => Promise<void>
}

export function createIncidents({
  clock,
  devices,
  checker,
  openNotes,
  guest,
  log,
  check,
  advance,
}: Surroundings) {
  /** Advances the clock until the promise has settled. */
  async function advanceUntilSettled(work: Promise<unknown>) {
    let isSettled = false
    const end = () => void (isSettled = true)
    work.then(end, end)
    while (!isSettled) await advance(SECOND_MS)
    await work
  }

  /** Waits for a random moment, to interrupt operations at any point. */
  async function waitBriefly(random: Random) {
    await advance(random() < 0.5 ? random() * 60 : 0)
    for (let count = random() * 100; count > 0; count -= 1) await Promise.resolve()
  }

  async function restart(device: Device, random: Random) {
    await waitBriefly(random)
    log(`${device.name} is killed`)
    openNotes?.end(device, {isKilled: true})
    device.kill()
    await advance(random() < 0.7 ? random() * 5 * SECOND_MS : random() * 10 * MINUTE_MS)
    log(`${device.name} starts`)
    await device.start()
    check()
    if (!device.isLocked()) return
    await advance(random() * 5 * MINUTE_MS)
    log(`${device.name} is unlocked`)
    await advanceUntilSettled(device.unlock())
  }

  async function useAsGuest(device: Device, random: Random) {
    log(`${device.name} is used by ${guest!.email}`)
    openNotes?.end(device)
    await advanceUntilSettled(device.useAsGuest(guest!, () => advance(random() * 5 * MINUTE_MS)))
    await device.openAccount()
    log(`${device.name} is used by its owner again`)
    check()
  }

  function setWrongClock(device: Device, random: Random) {
    const shift = Math.round((2 * random() - 1) * DAY_MS)
    device.clock.set(clock.now() + shift)
    process.env.TZ = pickRandom(ZONES, random)
    log(`the clock of ${device.name} is ${shift} ms off, in ${process.env.TZ}`)
  }

  /** Changes the time zone after two hours, which is longer than any response takes. */
  async function changeTimeZone(random: Random) {
    await advance(2 * HOUR_MS)
    process.env.TZ = pickRandom(ZONES, random)
    log(`the user is in ${process.env.TZ}`)
  }

  async function changeTab(device: Device, random: Random) {
    await waitBriefly(random)
    const isAsleep = random() < 0.2
    log(`${device.name} switches to its other tab${isAsleep ? ', and the first is suspended' : ''}`)
    const previousData = device.data
    openNotes?.end(device)
    await advanceUntilSettled(device.changeTab({isAsleep}))
    check()
    if (random() < 0.7) return
    // An edit in the previous tab, for example after a slow dialog, must make that tab active again.
    const edit = renameWithStaleData(device, previousData, checker)
    await advanceUntilSettled(device.changeTab())
    log(`${device.name} ${await edit} in the previous tab`)
    check()
  }

  async function disconnectFor(device: Device, ms: number, random: Random) {
    const direction = (['in', 'out', 'both'] as const)[Math.floor(random() * 3)]!
    log(`${device.name} has no connection (${direction}) for ${Math.round(ms)} ms`)
    clock.setTimeout(device.network.disconnect(direction), ms)
  }

  /** Disconnects both devices during an action. */
  async function whileDisconnected(random: Random, act: () => Promise<string>) {
    const reconnects = devices.map(({network}) => network.disconnect('both'))
    const done = await act()
    await advance(random() * MINUTE_MS)
    for (const reconnect of reconnects) reconnect()
    return done
  }

  /** Edits the open notes, sometimes offline in an editor page that is killed before it reconnects. */
  async function editOpenNotes(device: Device, random: Random) {
    const notes = openNotes!
    if (random() < 0.7) return notes.write(device, random)
    const reconnect = device.network.disconnect('both')
    const done = notes.write(device, random)
    await advance(3 * SECOND_MS)
    notes.end(device, {isKilled: true})
    reconnect()
    return `${done} offline`
  }

  /** Makes an offline change while the disk is full. It must be saved once there is space. */
  async function changeOnFullDisk(device: Device, random: Random) {
    const reconnect = device.network.disconnect('both')
    device.isDiskFull = true
    const done = await runRandomOperation({device, random, checker})
    await advance(500)
    device.isDiskFull = false
    await advance(10 * SECOND_MS)
    await restart(device, random)
    reconnect()
    return `${done}, with a full disk`
  }

  return {
    restart,
    useAsGuest,
    setWrongClock,
    changeTimeZone,
    changeTab,
    disconnectFor,
    whileDisconnected,
    editOpenNotes,
    changeOnFullDisk,
  }
}
