/** A device in a simulated run: the app on it, its storage, its network, and what it shows. */
import type {TestDevice} from '../../service/testing'
import type {ServiceRequest} from '../../service/types'
import {findRecord} from '@/data/context'
import {dataCopy} from '@/data/copy'
import {entityIdsOf, isSeriesKind} from '@/data/outbox/queue'
import type {DataStore} from '@/data/createDataStore'
import {getDeltaKey, readStoredAccount} from '@/data/cache/accountDocument'
import {getAccountCacheKey} from '@/data/cache/accountCache'
import type {OutboxItem, RecordKind, Task} from '@/data/types'
import type {AppStateValue} from '@/platform/types'
import type {createStoreWorld} from '../dataStore'
import {createDeviceClock} from '../sessionDevice'
import {type Fault, createSeededRandomFor, SESSION_FAULTS} from './faults'
import {type ConsistencyChecker, nameOf, type Parents, type Values} from './consistencyChecker'
import {createNetwork} from './network'
import type {Observer} from './observer'
import {createDeviceSession, getRequestUserId} from './session'

export type World = ReturnType<typeof createStoreWorld>

interface DeviceSurroundings {
  world: World
  account: TestDevice
  ledger: ConsistencyChecker
  observer: Observer
  seed: number
  has: (fault: Fault) => boolean
  isOutage: () => boolean
  isStrange: () => boolean
  hasNoSocket: boolean
  /** Changes the store once it has started: an injected bug. */
  injectBug?: (store: DataStore) => void
  log: (line: string) => void
}

/** Every task as an entry of its own, with the parent it stands under. */
export const flatten = (tasks: readonly Task[], parentId: string | null = null): Task[] =>
  tasks.flatMap(task => [{...task, parentId}, ...flatten(task.subtasks ?? [], task.id)])

const LONGEST_WRITE_MS = 40
const LONGEST_GLIMPSE_MS = 35_000
/** The label of the one record that somebody else has made. */
export const SHARED_PROJECT = 'shared'
/** The label of the user's own project that has other members. */
export const GUESTS_PROJECT = 'guests'
/** The one note in which both devices write at once. */
export const SHARED_NOTE = '00000000-0000-4000-8000-000000000001'
/** In most runs the account counts as a large one from its first record on. */
const SMALL_DOCUMENT = 500

export function createDevice(name: string, surroundings: DeviceSurroundings) {
  const {world, account, ledger, observer, seed, log} = surroundings
  const clock = createDeviceClock(world.clock)
  const random = createSeededRandomFor(seed, 3)
  /** Whoever is signed in. */
  let user = account
  const network = createNetwork(world.service, {
    seed,
    clock,
    worldTime: ledger.now,
    has: surroundings.has,
    isOutage: surroundings.isOutage,
    isStrange: surroundings.isStrange,
    hasNoSocket: surroundings.hasNoSocket,
    carryOut(request, attempt) {
      checkSender(request)
      if (user !== account) return world.service.handle(request)
      const reply = observer.carryOut(name, request, attempt)
      log(`    ${name} ${request.method} ${request.path} ${reply.status}`)
      return reply
    },
  })
  function checkSender(request: ServiceRequest) {
    const call = `${request.method} ${request.path}`
    const sender = getRequestUserId(request)
    if (sender ? sender !== user.userId : !request.path.startsWith('/auth/'))
      ledger.report(`R7: ${name} sent ${call} with a foreign token`)
  }
  const app = world.addDevice(account, seed, network.faultyService)
  const {apiFetch} = app.facts
  app.facts.apiFetch = (path, options = {}) => {
    const headers = options.headers as Record<string, string> | undefined
    return apiFetch(path, {...options, headers: {...headers, 'X-Timezone': process.env.TZ!}})
  }
  const session = SESSION_FAULTS.some(surroundings.has)
    ? createDeviceSession({
        service: world.service,
        reached: network.faultyService,
        clock,
        password: world.password,
        onChange(facts, userId) {
          // Each account's store ends with its stay.
          if (!app.store) return
          if (userId === app.store.core.userId) app.store.core.setSession(facts)
          else app.store.stop()
        },
        onLockedRequest: ({method, path}) =>
          ledger.report(`R7: ${name} sent ${method} ${path} while it was locked`),
      })
    : null
  /** Names of what the pending delete takes away. */
  let pendingNames: string[] = []
  let killed = 0
  const checked = new WeakSet<object>()
  /** What shows although it was deleted here, by its name. */
  const cameBack = new Map<string, {kind: RecordKind; id: string; at: number}>()

  /** Reaches the disk a little later, or never if the app is killed before. */
  async function whenWritten(write: () => void) {
    const life = killed
    await new Promise<void>(resolve =>
      clock.setTimeout(resolve, Math.ceil(random() * LONGEST_WRITE_MS)),
    )
    if (life !== killed) return new Promise<void>(() => {})
    const isFull = surroundings.has('badDisk') && (random() < 0.02 || device.isDiskFull)
    if (isFull) throw new Error('The disk is full')
    write()
  }
  app.storage.setItem = (key, value) => whenWritten(() => app.storage.values.set(key, value))
  app.storage.removeItem = key => whenWritten(() => app.storage.values.delete(key))

  function checkList(kind: RecordKind, records: readonly Values[]) {
    if (checked.has(records)) return
    checked.add(records)
    const names = new Set<string>()
    const ids = new Set<unknown>()
    const check = (list: readonly Values[]) => {
      for (const record of list) {
        const own = nameOf(kind, record)
        if (names.has(own) || ids.has(record.id)) ledger.report(`R2: ${name} shows ${own} twice`)
        names.add(own)
        ids.add(record.id)
        if (!checked.has(record)) {
          checked.add(record)
          const isOwn = record.userId === undefined || record.userId === account.userId
          if (!isOwn && own !== SHARED_PROJECT) {
            ledger.report(`R7: ${name} shows ${own} of another account`)
          }
          ledger.show(name, kind, record)
          // News that younger news has overtaken brings things back until the next look at the lists.
          if (!surroundings.has('oddNews') && ledger.isGone(name, own))
            cameBack.set(own, {kind, id: String(record.id), at: world.clock.now()})
        }
        if (record.subtasks) check(record.subtasks as Values[])
      }
    }
    check(records)
  }

  /** A late answer may bring something back for as long as the next one takes. */
  function checkDeleted() {
    for (const [own, {kind, id, at}] of cameBack) {
      if (world.clock.now() < at + LONGEST_GLIMPSE_MS) continue
      cameBack.delete(own)
      // What the service has made of a series is known only from its answer.
      if (app.outbox.some(item => isSeriesKind(item.kind) && item.operation === 'create')) continue
      if (device.find(kind, id) && ledger.isGone(name, own))
        ledger.report(`R9: ${name} shows ${own} again, which was deleted there`)
    }
  }

  /** Opens the store of whoever is signed in. */
  async function openStore() {
    await app.start({
      userId: user.userId,
      clock,
      ...(session && {session: session.facts()}),
      smallDocument: seed % 4 === 0 || surroundings.has('longQueue') ? undefined : SMALL_DOCUMENT,
      // Whatever the app asks, the last button says yes.
      showAlert(title, _message, buttons) {
        // The other question is whether what the service seems to lack should go from this device alone.
        if (title === dataCopy.errors.deleteFailed || buttons?.length === 2)
          ledger.deleteFailed(name)
        buttons?.at(-1)?.onPress?.()
      },
    })
    surroundings.injectBug?.(app.store)
  }

  /** What was left to send is still there. */
  async function openAccount() {
    device.isRunning = true
    const key = getAccountCacheKey(account.userId)
    const text = app.storage.values.get(key)
    const changes = app.storage.values.get(getDeltaKey(key))
    await openStore()
    const kept = text ? (readStoredAccount(text, changes).outbox as OutboxItem[]) : []
    const now = new Set(app.outbox.map(({id}) => id))
    const isDeleted = (id: unknown): boolean =>
      kept.some(item =>
        item.operation === 'delete'
          ? item.localId === id || entityIdsOf(item).some(one => one === id)
          : item.localId === id && isDeleted(item.payload?.parentId),
      )
    for (const {id, operation, localId} of kept) {
      if (!now.has(id) && !isDeleted(localId))
        ledger.report(`R8: ${name} forgot ${operation} of ${localId} at its start`)
    }
  }

  /** What was done just before may be lost. */
  function leave() {
    ledger.killed(name)
    killed += 1
    device.isRunning = false
  }
  /** A delete that can still be undone never happened for a store that has ended. */
  function forgetDelete({core} = app.store) {
    if (core.get().pendingDelete) ledger.undoDelete(name, pendingNames)
  }

  const device = {
    name,
    app,
    clock,
    network,
    /** What was created last, as a screen that is still open knows it. */
    opened: [] as {kind: RecordKind; id: string}[],
    isRunning: false,
    isDiskFull: false,
    get data() {
      return app.data
    },
    get core() {
      return app.store.core
    },
    get modules() {
      return app.store.modules
    },
    find(kind: RecordKind, id: string) {
      return findRecord(app.data, kind, app.store.core.ids.resolve(id)) as Values | undefined
    },

    /** As far as this device knows. */
    mayEdit: (record: {id: string; workspaceId?: string | null}) => {
      try {
        app.store.core.assertCanEdit(record)
        return true
      } catch {
        return false
      }
    },

    /** Signs in, too, when the device is new and has a session of its own. */
    async start() {
      const isNew = killed === 0
      await session?.start()
      if (isNew) await session?.signIn(account.email)
      if (isNew && surroundings.has('lock')) await session!.setPin()
      await openAccount()
    },
    openAccount,
    isLocked: () => session?.isLocked() ?? false,
    unlock: () => session!.unlock(),

    /** Somebody else signs in, writes something and signs out again. */
    async lendTo(guest: TestDevice, stay: () => Promise<void>) {
      leave()
      await session!.signOut()
      forgetDelete()
      app.kill()
      user = guest
      await session!.signIn(guest.email)
      await openStore()
      await app.data.createTask({title: `A task of ${guest.email}`})
      await stay()
      const {tasks, notes, events, workspaces} = app.data
      for (const {userId, id} of [...tasks, ...notes, ...events, ...workspaces]) {
        if (userId && userId !== guest.userId)
          ledger.report(`R7: ${name} shows somebody else ${id} of this account`)
      }
      await session!.signOut()
      app.kill()
      user = account
      await session!.signIn(account.email)
    },

    /** Needs the clock to go on: what was done is kept before the other tab begins, unless this one sleeps. */
    async changeTab(how = {isAsleep: false}) {
      const left = app.store
      device.isRunning = false
      if (how.isAsleep) ledger.killed(name)
      ledger.leaveTab(name)
      await app.changeTab(how)
      forgetDelete(left)
      if (session) app.store.core.setSession(session.facts())
      surroundings.injectBug?.(app.store)
      device.isRunning = true
    },

    kill() {
      forgetDelete()
      leave()
      session?.kill()
      app.kill()
    },
    setAppState(state: AppStateValue) {
      session?.setAppState(state)
      app.setAppState(state)
    },

    noteDelete(names: string[], parents?: Parents) {
      pendingNames = names
      ledger.delete(name, names, parents)
    },
    undoDelete() {
      if (!app.store.core.get().pendingDelete) return false
      app.store.modules.undo.undoPendingDelete()
      ledger.undoDelete(name, pendingNames)
      return true
    },

    check() {
      if (!device.isRunning) return
      const {tasks, notes, events, workspaces} = app.data
      checkList('task', tasks as unknown as Values[])
      checkList('note', notes as unknown as Values[])
      checkList('event', events as unknown as Values[])
      checkList('workspace', workspaces as unknown as Values[])
      checkDeleted()
    },
  }
  return device
}

export type Device = ReturnType<typeof createDevice>
