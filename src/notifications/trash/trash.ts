import {sendOnce} from '@/auth/api/sendOnce'
import type {ApiFetch} from '@/auth/types'
import {createStore} from '@/platform/createStore'
import {getTrashItems, isOutOfTrash, restoreTrashItem, TRASH_RESOURCES, type TrashItem} from './api'

export interface TrashState {
  /** Newest deletion first. */
  items: readonly TrashItem[]
  /** "partial": some kinds of records are missing. */
  status: 'loading' | 'ready' | 'partial' | 'error'
  /** Whose restore is under way. */
  restoringKey: string | null
}

/** With a project many records go at once, and each of them is told of. */
const RELOAD_DELAY_MS = 300

/** What was deleted, and the way back. `getFetch` gives the session's present one. */
export function createTrashStore(getFetch: () => ApiFetch) {
  const {get, change, subscribe} = createStore<TrashState>({
    items: [],
    status: 'loading',
    restoringKey: null,
  })
  let load: AbortController | undefined
  let waiting: ReturnType<typeof setTimeout> | undefined
  /** A list that was on its way meanwhile still names them. */
  const restored = new Set<string>()

  /** What is shown stays until the answer is there, and longer when nobody has asked for a worse one. */
  async function read({isAsked}: {isAsked: boolean}): Promise<void> {
    load?.abort()
    const {signal} = (load = new AbortController())
    restored.clear()
    const {items, failedResources} = await getTrashItems(getFetch(), signal)
    if (signal.aborted) return
    const failed = failedResources.length
    if (failed > 0 && !isAsked && get().status !== 'loading') return
    change({
      items: items.filter(({key}) => !restored.has(key)),
      status: failed === 0 ? 'ready' : failed < TRASH_RESOURCES.length ? 'partial' : 'error',
    })
  }

  function reload(): Promise<void> {
    if (get().items.length === 0) change({status: 'loading'})
    return read({isAsked: true})
  }

  /** For what others do meanwhile. */
  function reloadSoon() {
    clearTimeout(waiting)
    waiting = setTimeout(() => void read({isAsked: false}), RELOAD_DELAY_MS)
  }

  function stop() {
    clearTimeout(waiting)
    load?.abort()
  }

  /** Rejects when the service refuses or can't be reached; the item is then still there. */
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
