import type {RealtimeArrival} from '@/notifications/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'

interface NotificationSurfacesState {
  /** Why the popover is open: its owner pressed the bell, or a notification came. */
  popover: 'closed' | 'manual' | 'realtime'
  /** The notification that the popover singles out. */
  shownArrival: RealtimeArrival | null
  centerVisible: boolean
}

/** How long a popover stays that opened by itself. */
export const REALTIME_POPOVER_MS = 6000

const closed: NotificationSurfacesState = {
  popover: 'closed',
  shownArrival: null,
  centerVisible: false,
}

/** When the popover under the bell and the notification center show. */
export function createNotificationSurfaces(clock: Clock) {
  const {get, set, subscribe} = createStore(closed)
  let timer: unknown
  let lastArrivalSequence = 0

  const show = (next: Partial<NotificationSurfacesState>) => set({...get(), ...next})
  const cancelTimer = () => clock.clearTimeout(timer)

  return {
    get,
    subscribe,
    openNotifications: () => {
      cancelTimer()
      show({popover: get().popover === 'closed' ? 'manual' : 'closed', shownArrival: null})
    },
    openNotificationCenter: () => {
      cancelTimer()
      show({popover: 'closed', shownArrival: null, centerVisible: true})
    },
    closeCenter: () => show({centerVisible: false}),
    closeAll: () => {
      cancelTimer()
      show(closed)
    },
    /** May be told of the same arrival again: each one counts once. */
    arrive: (arrival: RealtimeArrival) => {
      if (arrival.sequence <= lastArrivalSequence) return
      lastArrivalSequence = arrival.sequence
      if (get().centerVisible) return show({shownArrival: null})
      // A popover that the user opened stays until the user closes it.
      if (get().popover === 'manual') return show({shownArrival: arrival})
      cancelTimer()
      show({popover: 'realtime', shownArrival: arrival})
      timer = clock.setTimeout(
        () => show({popover: 'closed', shownArrival: null}),
        REALTIME_POPOVER_MS,
      )
    },
    dispose: cancelTimer,
  }
}
