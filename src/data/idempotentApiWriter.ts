import type {ApiFetch} from '@/auth/types'
import {deviceCrypto} from '@/platform/crypto'
import {createIdempotentWriter} from './ai/idempotentWriter'

/** For a write past the store: it counts as the same one until it is answered, or until this is made anew. */
export const createIdempotentApiWriter = (apiFetch: ApiFetch, prefix: string) =>
  createIdempotentWriter(
    {request: apiFetch, createUuid: () => deviceCrypto.randomUUID(), onReset: () => {}},
    prefix,
  )
