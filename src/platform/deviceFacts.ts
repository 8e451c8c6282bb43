import * as Application from 'expo-application'
import Constants from 'expo-constants'
import * as Device from 'expo-device'
import {type TurboModule, TurboModuleRegistry} from 'react-native'
import type {DeviceFacts} from './types'

interface SourceCode extends TurboModule {
  getConstants: () => {scriptURL: string | null}
}

/**
 * Returns the host that served the script; null in a release. Expo's constants contain the development
 * server only in Expo's own clients.
 */
function findDevServer(): string | null {
  const address = TurboModuleRegistry.get<SourceCode>('SourceCode')?.getConstants().scriptURL
  return address?.startsWith('http') ? new URL(address).host : null
}

export const deviceFacts: DeviceFacts = {
  appVersion: Application.nativeApplicationVersion ?? Constants.expoConfig?.version ?? null,
  appBuild:
    Application.nativeBuildVersion ??
    Constants.expoConfig?.android?.versionCode?.toString() ??
    null,
  osVersion: Device.osVersion,
  deviceModel: Device.modelId ?? Device.modelName,
  devServerHost: findDevServer(),
}
