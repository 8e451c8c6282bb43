import * as Application from 'expo-application'
import Constants from 'expo-constants'
import * as Device from 'expo-device'
import type {DeviceFacts} from './types'

export const deviceFacts: DeviceFacts = {
  appVersion: Application.nativeApplicationVersion ?? Constants.expoConfig?.version ?? null,
  appBuild:
    Application.nativeBuildVersion ??
    Constants.expoConfig?.android?.versionCode?.toString() ??
    null,
  osVersion: Device.osVersion,
  deviceModel: Device.modelId ?? Device.modelName,
  devServerHost: Constants.expoConfig?.hostUri ?? null,
}
