import type {DeviceFacts} from '@/platform/types'

export const deviceFacts: DeviceFacts = {
  appVersion: '1.0.0',
  appBuild: '1',
  osVersion: null,
  deviceModel: 'Simulation',
  devServerHost: null,
}
