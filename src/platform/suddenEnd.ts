import {appState} from './appState'
import {firstFrameStore} from './keyValue'
import type {SuddenEnd} from './types'

/** Of an app in the background, whenever another one needs its memory. */
export const suddenEnd: SuddenEnd = {
  store: firstFrameStore,
  isNear: () => appState.get() === 'background',
  subscribe: listener =>
    appState.subscribe(state => {
      if (state === 'background') listener()
    }),
}
