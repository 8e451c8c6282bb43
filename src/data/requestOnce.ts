import type {ApiFetch} from '@/auth/types'
import {deviceCrypto} from '@/platform/crypto'
import {createWriteOnce} from './ai/writeOnce'

/** For a write past the store: it counts as the same one until it is answered, or until this is made anew. */
export const createRequestOnce = (apiFetch: ApiFetch, prefix: string) =>
  createWriteOnce(
    {request: apiFetch, createUuid: () => deviceCrypto.randomUUID(), onReset: () => {}},
    prefix,
  )
