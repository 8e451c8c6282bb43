import {sendOnce} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {getTrashItems, isOutOfTrash, restoreTrashItem, TRASH_RESOURCES, type TrashItem} from './api'

export interface TrashState {
  /** Newest deletion first. */
  items: readonly TrashItem[]
  /** "partial": some kinds of records are missing. */
  status: 'loading' | 'ready' | 'partial' | 'error'
  /** Key of the item that is being restored. */
  restoringKey: string | null
}

/** Debounces socket events, because deleting a project sends one for each of its records. */
const RELOAD_DELAY_MS = 300

/** Loads the trash and restores items. `getFetch` returns the session's current `apiFetch`. */
export function createTrashStore(getFetch: () => ApiFetch) {
  const {get, change, subscribe} = createStore<TrashState>({
    items: [],
    status: 'loading',
    restoringKey: null,
  })
  let load: AbortController | undefined
  let reloadTimer: ReturnType<typeof setTimeout> | undefined
  /** Keys of restored items, which a response in flight can still contain. */
  const restored = new Set<string>()

  /** Loads the trash. If the user hasn't requested it, an incomplete response is ignored. */
  async function read({isUserRequested}: {isUserRequested: boolean}): Promise<void> {
    load?.abort()
    const {signal} = (load = new AbortController())
    restored.clear()
    const {items, failedResources} = await getTrashItems(getFetch(), signal)
    if (signal.aborted) return
    const failed = failedResources.length
    if (failed > 0 && !isUserRequested && get().status !== 'loading') return
    change({
      items: items.filter(({key}) => !restored.has(key)),
      status: failed === 0 ? 'ready' : failed < TRASH_RESOURCES.length ? 'partial' : 'error',
    })
  }

  function reload(): Promise<void> {
    if (get().items.length === 0) change({status: 'loading'})
    return read({isUserRequested: true})
  }

  /** Called when another device may have deleted or restored records. */
  function reloadSoon() {
    clearTimeout(reloadTimer)
    reloadTimer = setTimeout(() => void read({isUserRequested: false}), RELOAD_DELAY_MS)
  }

  function stop() {
    clearTimeout(reloadTimer)
    load?.abort()
  }

  /** Restores an item. Rejects if the request fails; the item then stays in the list. */
  async function restore(item: TrashItem): Promise<void> {
    change({restoringKey: item.key})
    try {
      const apiFetch = getFetch()
      await restoreTrashItem(
        sendOnce(apiFetch, {findResult: read => isOutOfTrash(read, item)}),
        item,
      )
      restored.add(item.key)
      change({items: get().items.filter(({key}) => key !== item.key)})
    } finally {
      change({restoringKey: null})
    }
  }

  return {get, subscribe, reload, reloadSoon, restore, stop}
}
