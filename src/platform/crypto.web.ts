import {sha256} from './sha256'
import type {DeviceCrypto} from './types'
import {uuidFromBytes} from './uuid'

const randomBytes = (count: number) => crypto.getRandomValues(new Uint8Array(count))

// `randomUUID` and `subtle` are missing on a plain http address of the local network.
export const deviceCrypto: DeviceCrypto = {
  randomUUID: () => uuidFromBytes(randomBytes(16)),
  randomBytes,
  sha256: async text => {
    const bytes = new TextEncoder().encode(text)
    const subtle = crypto.subtle as SubtleCrypto | undefined
    return subtle ? new Uint8Array(await subtle.digest('SHA-256', bytes)) : sha256(bytes)
  },
}
