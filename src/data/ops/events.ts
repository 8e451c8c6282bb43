import type {DataOperations} from '../context'
import {dataCopy} from '../copy'
import type {StoreCore} from '../store/core'

export type EventOperations = Pick<
  DataOperations,
  'createEvent' | 'updateEventSeries' | 'updateEvent' | 'deleteEvent'
>

export function createEventOperations(core: StoreCore): EventOperations {
  const notYet = async (): Promise<never> => {
    core.requireAuthenticated()
    throw new Error(dataCopy.errors.tryAgain)
  }
  return {
    createEvent: notYet,
    updateEventSeries: notYet,
    updateEvent: notYet,
    deleteEvent: notYet,
  }
}
