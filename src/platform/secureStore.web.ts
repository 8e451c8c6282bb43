import {openKeyValueDatabase} from './keyValueDatabase.web'
import type {SecureStore} from './types'

// Browsers have no keystore, so secrets are in a separate database, unencrypted.
const secrets = openKeyValueDatabase('tandeo-secrets')

export const secureStore: SecureStore = {
  getItem: key => secrets.getItem(key),
  setItem: (key, value) => secrets.setItem(key, value),
  removeItem: key => secrets.removeItem(key),
}
