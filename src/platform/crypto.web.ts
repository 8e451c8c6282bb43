import type {DeviceCrypto} from './types'
import {uuidFromBytes} from './uuid'

const randomBytes = (count: number) => crypto.getRandomValues(new Uint8Array(count))

// `randomUUID` is missing on a plain http address of the local network.
export const deviceCrypto: DeviceCrypto = {
  randomUUID: () => uuidFromBytes(randomBytes(16)),
  randomBytes,
}
