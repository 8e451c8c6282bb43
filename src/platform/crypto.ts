import {CryptoDigestAlgorithm, digest, getRandomBytes, randomUUID} from 'expo-crypto'
import type {DeviceCrypto} from './types'

export const deviceCrypto: DeviceCrypto = {
  randomUUID: () => randomUUID(),
  randomBytes: count => getRandomBytes(count),
  sha256: async text =>
    new Uint8Array(await digest(CryptoDigestAlgorithm.SHA256, new TextEncoder().encode(text))),
}
