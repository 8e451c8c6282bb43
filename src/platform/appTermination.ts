import {appState} from './appState'
import {synchronousStore} from './keyValue'
import type {AppTermination} from './types'

/** Of an app in the background, whenever another one needs its memory. */
export const appTermination: AppTermination = {
  store: synchronousStore,
  isPossible: () => appState.get() === 'background',
  subscribe: listener =>
    appState.subscribe(state => {
      if (state === 'background') listener()
    }),
}
