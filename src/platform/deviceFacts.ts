import * as Application from 'expo-application'
import Constants from 'expo-constants'
import * as Device from 'expo-device'
import type {DeviceFacts} from './types'

export const deviceFacts: DeviceFacts = {
  appVersion: Application.nativeApplicationVersion,
  appBuild: Application.nativeBuildVersion,
  osVersion: Device.osVersion,
  deviceModel: Device.modelId ?? Device.modelName,
  devServerHost: Constants.expoConfig?.hostUri ?? null,
  isDevelopment: __DEV__,
}
