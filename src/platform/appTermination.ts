import {appState} from './appState'
import {synchronousStore} from './keyValue'
import type {AppTermination} from './types'

/** Android can kill an app in the background at any time to free memory. */
export const appTermination: AppTermination = {
  store: synchronousStore,
  isPossible: () => appState.get() === 'background',
  subscribe: listener =>
    appState.subscribe(state => {
      if (state === 'background') listener()
    }),
}
