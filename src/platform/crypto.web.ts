import type {DeviceCrypto} from './types'
import {uuidFromBytes} from './uuid'

const randomBytes = (count: number) => crypto.getRandomValues(new Uint8Array(count))

// `crypto.randomUUID` is missing on pages served over plain http, such as in the local network.
export const deviceCrypto: DeviceCrypto = {
  randomUUID: () => uuidFromBytes(randomBytes(16)),
  randomBytes,
}
