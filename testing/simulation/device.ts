/** A simulated device: the app with its storage and network, and checks of what it shows. */
import type {TestDevice} from '../../service/testing'
import type {ServiceRequest} from '../../service/types'
import {findRecord} from '@/data/context'
import {dataCopy} from '@/data/copy'
import {getDeletedEntityIds, isSeriesKind} from '@/data/outbox/queue'
import type {DataStore} from '@/data/createDataStore'
import {getDeltaKey, readStoredAccount} from '@/data/cache/accountDocument'
import {getAccountCacheKey} from '@/data/cache/accountCache'
import type {OutboxItem, RecordKind, Task} from '@/data/types'
import type {AppStateValue} from '@/platform/types'
import type {createStoreWorld} from '../dataStore'
import {createDeviceClock} from '../sessionDevice'
import {type Fault, createSeededRandomFor, SESSION_FAULTS} from './faults'
import {
  type ConsistencyChecker,
  getRecordName,
  type Parents,
  type Values,
} from './consistencyChecker'
import {createNetwork} from './network'
import type {Observer} from './observer'
import {createDeviceSession, getRequestUserId} from './session'

export type World = ReturnType<typeof createStoreWorld>

interface DeviceSurroundings {
  world: World
  account: TestDevice
  checker: ConsistencyChecker
  observer: Observer
  seed: number
  has: (fault: Fault) => boolean
  isOutage: () => boolean
  isProxyFault: () => boolean
  hasNoSocket: boolean
  /** Adds a bug to the store after its start. */
  injectBug?: (store: DataStore) => void
  log: (line: string) => void
}

/** Flattens the task tree and sets each task's `parentId`. */
export const flatten = (tasks: readonly Task[], parentId: string | null = null): Task[] =>
  tasks.flatMap(task => [{...task, parentId}, ...flatten(task.subtasks ?? [], task.id)])

const MAX_WRITE_MS = 40
const MAX_REAPPEARANCE_MS = 35_000
/** Goal of the workspace that belongs to another user. The goal identifies a workspace. */
export const SHARED_PROJECT = 'shared'
/** Goal of the user's own workspace with other members. */
export const GUESTS_PROJECT = 'guests'
/** ID of the shared note that both devices edit. */
export const SHARED_NOTE = '00000000-0000-4000-8000-000000000001'
/**
 * Usually the limit for writing the full account, so low that deltas are written from the first record on.
 */
const SMALL_DOCUMENT = 500

export function createDevice(name: string, surroundings: DeviceSurroundings) {
  const {world, account, checker, observer, seed, log} = surroundings
  const clock = createDeviceClock(world.clock)
  const random = createSeededRandomFor(seed, 3)
  /** The signed-in user. */
  let user = account
  const network = createNetwork(world.service, {
    seed,
    clock,
    worldTime: checker.now,
    has: surroundings.has,
    isOutage: surroundings.isOutage,
    isProxyFault: surroundings.isProxyFault,
    hasNoSocket: surroundings.hasNoSocket,
    handleRequest(request, attempt) {
      checkSender(request)
      if (user !== account) return world.service.handle(request)
      const reply = observer.handleRequest(name, request, attempt)
      log(`    ${name} ${request.method} ${request.path} ${reply.status}`)
      return reply
    },
  })
  function checkSender(request: ServiceRequest) {
    const call = `${request.method} ${request.path}`
    const sender = getRequestUserId(request)
    if (sender ? sender !== user.userId : !request.path.startsWith('/auth/'))
      checker.report(`R7: ${name} sent ${call} with another user’s token`)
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
        faultyService: network.faultyService,
        clock,
        password: world.password,
        onChange(facts, userId) {
          // Each account's store stops when its user signs out.
          if (!app.store) return
          if (userId === app.store.core.userId) app.store.core.setSession(facts)
          else app.store.stop()
        },
        onLockedRequest: ({method, path}) =>
          checker.report(`R7: ${name} sent ${method} ${path} while it was locked`),
      })
    : null
  /** Names of the records removed by the pending delete. */
  let pendingNames: string[] = []
  let killCount = 0
  const checked = new WeakSet<object>()
  /** Records that are shown although they were deleted on this device, by name. */
  const reappeared = new Map<string, {kind: RecordKind; id: string; at: number}>()

  /** Completes a write after a short delay, or never if the app is killed before. */
  async function delayWrite(write: () => void) {
    const initialKillCount = killCount
    await new Promise<void>(resolve =>
      clock.setTimeout(resolve, Math.ceil(random() * MAX_WRITE_MS)),
    )
    if (initialKillCount !== killCount) return new Promise<void>(() => {})
    const isFull = surroundings.has('failingStorage') && (random() < 0.02 || device.isDiskFull)
    if (isFull) throw new Error('The disk is full')
    write()
  }
  app.storage.setItem = (key, value) => delayWrite(() => app.storage.values.set(key, value))
  app.storage.removeItem = key => delayWrite(() => app.storage.values.delete(key))

  function checkList(kind: RecordKind, records: readonly Values[]) {
    if (checked.has(records)) return
    checked.add(records)
    const names = new Set<string>()
    const ids = new Set<unknown>()
    const check = (list: readonly Values[]) => {
      for (const record of list) {
        const recordName = getRecordName(kind, record)
        if (names.has(recordName) || ids.has(record.id))
          checker.report(`R2: ${name} shows ${recordName} twice`)
        names.add(recordName)
        ids.add(record.id)
        if (!checked.has(record)) {
          checked.add(record)
          const isOwn = record.userId === undefined || record.userId === account.userId
          if (!isOwn && recordName !== SHARED_PROJECT) {
            checker.report(`R7: ${name} shows ${recordName} of another account`)
          }
          checker.checkShown(name, kind, record)
          // With unreliable messages, records can reappear until the lists are fetched again.
          if (!surroundings.has('unreliableMessages') && checker.isGone(name, recordName))
            reappeared.set(recordName, {kind, id: String(record.id), at: world.clock.now()})
        }
        if (record.subtasks) check(record.subtasks as Values[])
      }
    }
    check(records)
  }

  /** A late response can restore a record, but only until the next response. */
  function checkDeleted() {
    for (const [recordName, {kind, id, at}] of reappeared) {
      if (world.clock.now() < at + MAX_REAPPEARANCE_MS) continue
      reappeared.delete(recordName)
      // The IDs of a new series are known only after the response.
      if (app.outbox.some(item => isSeriesKind(item.kind) && item.operation === 'create')) continue
      if (device.find(kind, id) && checker.isGone(name, recordName))
        checker.report(`R9: ${name} shows ${recordName} again, which was deleted there`)
    }
  }

  /** Opens the signed-in user's store. */
  async function openStore() {
    await app.start({
      userId: user.userId,
      clock,
      ...(session && {session: session.facts()}),
      smallDocument: seed % 4 === 0 || surroundings.has('longQueue') ? undefined : SMALL_DOCUMENT,
      // Answers every alert with its last button, which confirms.
      showAlert(title, _message, buttons) {
        // The alert with two buttons asks whether to delete the local copy of a series missing on the
        // service.
        if (title === dataCopy.errors.deleteFailed || buttons?.length === 2)
          checker.recordFailedDelete(name)
        buttons?.at(-1)?.onPress?.()
      },
    })
    surroundings.injectBug?.(app.store)
  }

  /** Opens the account and checks that the outbox was restored. */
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
          ? item.localId === id || getDeletedEntityIds(item).some(one => one === id)
          : item.localId === id && isDeleted(item.payload?.parentId),
      )
    for (const {id, operation, localId} of kept) {
      if (!now.has(id) && !isDeleted(localId))
        checker.report(`R8: ${name} lost ${operation} of ${localId} in a restart`)
    }
  }

  /** Stops the checks and all writes in progress, as when the app is killed. */
  function stopRun() {
    checker.recordKill(name)
    killCount += 1
    device.isRunning = false
  }
  /** Tells the checker that a pending delete is undone, which happens when its store stops. */
  function recordUndoOnStop({core} = app.store) {
    if (core.get().pendingDelete) checker.recordUndo(name, pendingNames)
  }

  const device = {
    name,
    app,
    clock,
    network,
    /** The last created records, with the IDs that open screens use. */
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

    /** Returns whether the user may edit the record, as far as this device knows. */
    mayEdit: (record: {id: string; workspaceId?: string | null}) => {
      try {
        app.store.core.assertCanEdit(record)
        return true
      } catch {
        return false
      }
    },

    /** Starts the app. A new device with its own session also signs in. */
    async start() {
      const isNew = killCount === 0
      await session?.start()
      if (isNew) await session?.signIn(account.email)
      if (isNew && surroundings.has('pinLock')) await session!.setPin()
      await openAccount()
    },
    openAccount,
    isLocked: () => session?.isLocked() ?? false,
    unlock: () => session!.unlock(),

    /** Another user signs in, creates a task and signs out. */
    async useAsGuest(guest: TestDevice, stay: () => Promise<void>) {
      stopRun()
      await session!.signOut()
      recordUndoOnStop()
      app.kill()
      user = guest
      await session!.signIn(guest.email)
      await openStore()
      await app.data.createTask({title: `A task of ${guest.email}`})
      await stay()
      const {tasks, notes, events, workspaces} = app.data
      for (const {userId, id} of [...tasks, ...notes, ...events, ...workspaces]) {
        if (userId && userId !== guest.userId)
          checker.report(`R7: ${name} shows another user ${id} of this account`)
      }
      await session!.signOut()
      app.kill()
      user = account
      await session!.signIn(account.email)
    },

    /**
     * Switches to the other browser tab. Time must pass meanwhile, because the old tab saves first unless it
     * is suspended.
     */
    async changeTab(how = {isAsleep: false}) {
      const previousStore = app.store
      device.isRunning = false
      if (how.isAsleep) checker.recordKill(name)
      checker.recordTabChange(name)
      await app.changeTab(how)
      checker.recordLostResponses(name)
      recordUndoOnStop(previousStore)
      if (session) app.store.core.setSession(session.facts())
      surroundings.injectBug?.(app.store)
      device.isRunning = true
    },

    kill() {
      recordUndoOnStop()
      stopRun()
      session?.kill()
      app.kill()
    },
    setAppState(state: AppStateValue) {
      session?.setAppState(state)
      app.setAppState(state)
    },

    recordDelete(names: string[], parents?: Parents) {
      pendingNames = names
      checker.recordDelete(name, names, parents)
    },
    undoDelete() {
      if (!app.store.core.get().pendingDelete) return false
      app.store.modules.undo.undoPendingDelete()
      checker.recordUndo(name, pendingNames)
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
