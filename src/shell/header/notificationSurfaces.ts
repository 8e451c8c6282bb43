import type {RealtimeArrival} from '@/notifications/types'
import {createStore} from '@/platform/createStore'
import type {Clock} from '@/platform/types'

interface NotificationSurfacesState {
  /** "manual": opened by the user; "realtime": opened by a new notification. */
  popover: 'closed' | 'manual' | 'realtime'
  /** The new notification that the popover highlights. */
  shownArrival: RealtimeArrival | null
  centerVisible: boolean
}

/** How long a popover that was opened by a notification stays open. */
export const REALTIME_POPOVER_MS = 6000

const closed: NotificationSurfacesState = {
  popover: 'closed',
  shownArrival: null,
  centerVisible: false,
}

/** Manages whether the notification popover and the notification center are open. */
export function createNotificationSurfaces(clock: Clock) {
  const {get, change, subscribe} = createStore(closed)
  let timer: unknown
  let lastArrivalSequence = 0

  const cancelTimer = () => clock.clearTimeout(timer)

  return {
    get,
    subscribe,
    openNotifications: () => {
      cancelTimer()
      change({popover: get().popover === 'closed' ? 'manual' : 'closed', shownArrival: null})
    },
    openNotificationCenter: () => {
      cancelTimer()
      change({popover: 'closed', shownArrival: null, centerVisible: true})
    },
    closeCenter: () => change({centerVisible: false}),
    closeAll: () => {
      cancelTimer()
      change(closed)
    },
    /** Handles a new notification. Repeated calls for the same one are ignored. */
    arrive: (arrival: RealtimeArrival) => {
      if (arrival.sequence <= lastArrivalSequence) return
      lastArrivalSequence = arrival.sequence
      if (get().centerVisible) return change({shownArrival: null})
      // A popover opened by the user stays open until they close it.
      if (get().popover === 'manual') return change({shownArrival: arrival})
      cancelTimer()
      change({popover: 'realtime', shownArrival: arrival})
      timer = clock.setTimeout(
        () => change({popover: 'closed', shownArrival: null}),
        REALTIME_POPOVER_MS,
      )
    },
    dispose: cancelTimer,
  }
}
