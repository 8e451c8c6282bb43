import {AppState} from 'react-native'
import type {AppStateSource, AppStateValue} from './types'

const read = (state: string | null | undefined): AppStateValue =>
  state === 'background' ? 'background' : state === 'inactive' ? 'inactive' : 'active'

export const appState: AppStateSource = {
  get: () => read(AppState.currentState),
  subscribe(listener) {
    const subscription = AppState.addEventListener('change', state => listener(read(state)))
    return () => subscription.remove()
  },
}
