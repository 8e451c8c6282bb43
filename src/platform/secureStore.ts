import * as ExpoSecureStore from 'expo-secure-store'
import type {SecureStore, SecureStoreOptions} from './types'

const accessibility = (options?: SecureStoreOptions): ExpoSecureStore.SecureStoreOptions =>
  options?.thisDeviceOnly
    ? {keychainAccessible: ExpoSecureStore.WHEN_UNLOCKED_THIS_DEVICE_ONLY}
    : {}

export const secureStore: SecureStore = {
  getItem: (key, options) => ExpoSecureStore.getItemAsync(key, accessibility(options)),
  setItem: (key, value, options) =>
    ExpoSecureStore.setItemAsync(key, value, accessibility(options)),
  removeItem: (key, options) => ExpoSecureStore.deleteItemAsync(key, accessibility(options)),
}
