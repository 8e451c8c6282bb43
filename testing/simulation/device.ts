/** A device in a simulated run: the app on it, its storage, its network, and what it shows. */
import type {TestDevice} from '../../service/testing'
import {findRecord} from '@/data/context'
import type {DataStore} from '@/data/store/createDataStore'
import {getChangesKey, readStoredAccount} from '@/data/cache/accountDocument'
import {getAccountCacheKey} from '@/data/cache/persist'
import type {OutboxItem, RecordKind, Task} from '@/data/types'
import type {createStoreWorld} from '../dataStore'
import {type Fault, randomFor} from './faults'
import {type Ledger, nameOf, type Values} from './ledger'
import {createNetwork} from './network'
import type {Observer} from './observer'

export type World = ReturnType<typeof createStoreWorld>

interface DeviceSurroundings {
  world: World
  account: TestDevice
  ledger: Ledger
  observer: Observer
  seed: number
  has: (fault: Fault) => boolean
  isOutage: () => boolean
  isStrange: () => boolean
  /** Changes the store once it has started: a bug planted on purpose. */
  plant?: (store: DataStore) => void
  log: (line: string) => void
}

/** Every task as an entry of its own, with the parent it stands under. */
export const flatten = (tasks: readonly Task[], parentId: string | null = null): Task[] =>
  tasks.flatMap(task => [{...task, parentId}, ...flatten(task.subtasks ?? [], task.id)])

const LONGEST_WRITE_MS = 40
/** The label of the one record that somebody else has made. */
export const SHARED_PROJECT = 'shared'
/** In most runs the account counts as a large one from its first record on. */
const SMALL_DOCUMENT = 500

export function createDevice(name: string, surroundings: DeviceSurroundings) {
  const {world, account, ledger, observer, seed, log} = surroundings
  const {clock} = world
  const random = randomFor(seed, 3)
  const network = createNetwork(world.service, {
    seed,
    now: () => clock.now(),
    has: surroundings.has,
    isOutage: surroundings.isOutage,
    isStrange: surroundings.isStrange,
    carryOut(request, isHeard) {
      const reply = observer.carryOut(name, account.accessToken, request, isHeard)
      log(`    ${name} ${request.method} ${request.path} ${reply.status}`)
      return reply
    },
  })
  const app = world.addDevice(account, seed, network.reached)
  /** Names of what the pending delete takes away. */
  let pendingNames: string[] = []
  let killed = 0
  const checked = new WeakSet<object>()

  /** Reaches the disk a little later, or never if the app is killed before. */
  async function whenWritten(write: () => void) {
    const life = killed
    await new Promise<void>(resolve =>
      clock.setTimeout(resolve, Math.ceil(random() * LONGEST_WRITE_MS)),
    )
    if (life !== killed) return new Promise<void>(() => {})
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
        }
        if (record.subtasks) check(record.subtasks as Values[])
      }
    }
    check(records)
  }

  const device = {
    name,
    app,
    network,
    /** What was created last, as a screen that is still open knows it. */
    opened: [] as {kind: RecordKind; id: string}[],
    isRunning: false,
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

    async start() {
      device.isRunning = true
      const key = getAccountCacheKey(account.userId)
      const text = app.storage.values.get(key)
      const changes = app.storage.values.get(getChangesKey(key))
      await app.start({
        // Whatever the app asks, the last button says yes.
        smallDocument: seed % 4 === 0 ? undefined : SMALL_DOCUMENT,
        showAlert: (_title, _message, buttons) => buttons?.at(-1)?.onPress?.(),
      })
      surroundings.plant?.(app.store)
      const kept = text ? (readStoredAccount(text, changes).outbox as OutboxItem[]) : []
      const now = new Set(app.outbox.map(({id}) => id))
      for (const item of kept) {
        const isCovered = kept.some(
          other => other.operation === 'delete' && other.localId === item.localId,
        )
        if (!now.has(item.id) && !isCovered) {
          ledger.report(`R8: ${name} forgot ${item.operation} of ${item.localId} at its start`)
        }
      }
    },

    /** Needs the clock to go on: what was done is kept before the other tab begins. */
    async changeTab() {
      if (app.store.core.get().pendingDelete) ledger.undoDelete(name, pendingNames)
      device.isRunning = false
      await app.changeTab()
      surroundings.plant?.(app.store)
      device.isRunning = true
    },

    kill() {
      if (app.store.core.get().pendingDelete) ledger.undoDelete(name, pendingNames)
      ledger.killed(name)
      killed += 1
      device.isRunning = false
      app.kill()
    },

    noteDelete(names: string[]) {
      pendingNames = names
      ledger.delete(name, names)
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
    },
  }
  return device
}

export type Device = ReturnType<typeof createDevice>
