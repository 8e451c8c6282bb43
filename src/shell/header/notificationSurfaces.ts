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
    /** May be told of the same arrival again: each one counts once. */
    arrive: (arrival: RealtimeArrival) => {
      if (arrival.sequence <= lastArrivalSequence) return
      lastArrivalSequence = arrival.sequence
      if (get().centerVisible) return change({shownArrival: null})
      // A popover that the user opened stays until the user closes it.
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
