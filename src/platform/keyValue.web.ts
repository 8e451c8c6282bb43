import {openKeyValueDatabase} from './keyValueDatabase.web'

// IndexedDB: local storage ends near 5 MB.
export const keyValueStore = openKeyValueDatabase('tandeo')
