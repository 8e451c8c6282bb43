import {openKeyValueDatabase} from './keyValueDatabase.web'
import type {SecureStore} from './types'

// A browser has no keystore. Secrets stand in a database of their own, away from the plain one.
const secrets = openKeyValueDatabase('tandeo-secrets')

export const secureStore: SecureStore = {
  getItem: key => secrets.getItem(key),
  setItem: (key, value) => secrets.setItem(key, value),
  removeItem: key => secrets.removeItem(key),
}
