import {AppState} from 'react-native'
import type {AppStateSource, AppStateValue} from './types'

const toAppStateValue = (state: string | null | undefined): AppStateValue =>
  state === 'background' ? 'background' : state === 'inactive' ? 'inactive' : 'active'

export const appState: AppStateSource = {
  get: () => toAppStateValue(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', state =>
      listener(toAppStateValue(state)),
    )
    return () => subscription.remove()
  },
}
