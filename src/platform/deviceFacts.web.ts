import Constants from 'expo-constants'
import type {DeviceFacts} from './types'

export const deviceFacts: DeviceFacts = {
  appVersion: Constants.expoConfig?.version ?? null,
  appBuild: '1',
  osVersion: null,
  deviceModel: 'Browser',
  devServerHost: null,
}
