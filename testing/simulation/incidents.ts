/** What happens to people's devices while they use them. */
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
  ledger: ConsistencyChecker
  /** The note in which both devices write, where there is one. */
  together: ReturnType<typeof createSharedNoteSimulation> | null
  /** Who borrows a device now and then. */
  guest: TestDevice | null
  log: (line: string) => void
  /** Looks at what each device shows. */
  check: () => void
  pass: (ms: number) => Promise<void>
}

export function createIncidents({
  clock,
  devices,
  ledger,
  together,
  guest,
  log,
  check,
  pass,
}: Surroundings) {
  /** Lets time go on until this has ended. */
  async function during(work: Promise<unknown>) {
    let isOver = false
    const end = () => void (isOver = true)
    work.then(end, end)
    while (!isOver) await pass(SECOND_MS)
    await work
  }

  /** Whatever is under way then is somewhere in between. */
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
    await during(device.unlock())
  }

  async function lend(device: Device, random: Random) {
    log(`${device.name} is lent to ${guest!.email}`)
    together?.end(device)
    await during(device.lendTo(guest!, () => pass(random() * 5 * MINUTE_MS)))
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

  /** Queued changes may come along, but nobody waits for an answer as long as a flight takes. */
  async function fly(random: Random) {
    await pass(2 * HOUR_MS)
    process.env.TZ = pickRandom(ZONES, random)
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

  async function cutFor(device: Device, ms: number, random: Random) {
    const direction = (['in', 'out', 'both'] as const)[Math.floor(random() * 3)]!
    log(`${device.name} is cut off (${direction}) for ${Math.round(ms)} ms`)
    clock.setTimeout(device.network.cut(direction), ms)
  }

  /** Neither device hears of what the other does. */
  async function whileApart(random: Random, act: () => Promise<string>) {
    const heal = devices.map(({network}) => network.cut('both'))
    const done = await act()
    await pass(random() * MINUTE_MS)
    for (const end of heal) end()
    return done
  }

  /** Now and then without a connection, in a page that the system ends before there is one again. */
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

  /** The device is all that has the change, and has to write it once there is room. */
  async function changeOnFullDisk(device: Device, random: Random) {
    const heal = device.network.cut('both')
    device.isDiskFull = true
    const done = await runRandomOperation({device, random, ledger})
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
