import {getRandomBytes, randomUUID} from 'expo-crypto'
import type {DeviceCrypto} from './types'

export const deviceCrypto: DeviceCrypto = {
  randomUUID: () => randomUUID(),
  randomBytes: count => getRandomBytes(count),
}
