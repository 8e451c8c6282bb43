import {randomBytes as anyBytes, scrypt, scryptSync, timingSafeEqual} from 'node:crypto'
import {failure} from './failure'
import type {Passwords, ServiceOptions} from './types'

interface Cost {
  N: number
  r: number
  p: number
}

const usualCost: Cost = {N: 2 ** 15, r: 8, p: 3}
const cheapCost: Cost = {N: 2, r: 1, p: 1}

const KEY_LENGTH = 32
const MEMORY_LIMIT = 128 * 1024 * 1024
/** Each takes a processor for a while, and leaves files and names to wait for the last one. */
const DERIVED_AT_ONCE = 3
/** Whoever comes later would have to wait for too long. */
const MOST_WAITING = 150

/** Thrown in a transaction that needs a password's key first. Once `derive` is done, it can be tried again. */
export class KeyMissing extends Error {
  constructor(readonly derive: () => Promise<void>) {
    super('The password has to be derived first')
    this.name = 'KeyMissing'
  }
}

type PasswordOptions = Pick<ServiceOptions, 'randomBytes' | 'hasCheapPasswordHashes'>

type Derive = (password: string, salt: Uint8Array, cost: Cost) => Buffer

const inputOf = (password: string, salt: Uint8Array, cost: Cost) =>
  [password.normalize('NFKC'), salt, KEY_LENGTH, {...cost, maxmem: MEMORY_LIMIT}] as const

function passwordsWith(
  derive: Derive,
  {randomBytes, hasCheapPasswordHashes}: PasswordOptions,
): Passwords {
  const usual = hasCheapPasswordHashes ? cheapCost : usualCost
  let newSalt: Buffer | undefined
  return {
    hash(password) {
      newSalt ??= Buffer.from(randomBytes(16))
      const key = derive(password, newSalt, usual)
      const {N, r, p} = usual
      return [N, r, p, newSalt.toString('base64'), key.toString('base64')].join('$')
    },
    fits(password, hash) {
      const [N, r, p, salt = '', key = ''] = hash?.split('$') ?? []
      const cost = hash === null ? usual : {N: Number(N), r: Number(r), p: Number(p)}
      const given = derive(password, Buffer.from(salt, 'base64'), cost)
      const expected = hash === null ? anyBytes(KEY_LENGTH) : Buffer.from(key, 'base64')
      return timingSafeEqual(given, expected)
    },
  }
}

/** For callers that can't wait, such as tests and the writing of the demo. */
export const createInstantPasswords = (options: PasswordOptions) =>
  passwordsWith((...password) => scryptSync(...inputOf(...password)), options)

/** Makes what one request works with; the requests of all share the turns. */
export function createPasswordQueue(options: PasswordOptions) {
  const waiting: (() => void)[] = []
  let running = 0

  async function inTurn(work: () => Promise<void>) {
    if (waiting.length >= MOST_WAITING) throw failure(503, 'Too many sign-ins at once', 'BUSY')
    if (running >= DERIVED_AT_ONCE) await new Promise<void>(resolve => waiting.push(resolve))
    else running += 1
    try {
      await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running -= 1
    }
  }

  return (): Passwords => {
    const keys = new Map<string, Buffer>()
    return passwordsWith((password, salt, cost) => {
      const name = JSON.stringify([password, Buffer.from(salt).toString('base64'), cost])
      const known = keys.get(name)
      if (known) return known
      throw new KeyMissing(() =>
        inTurn(
          () =>
            new Promise((resolve, reject) => {
              scrypt(...inputOf(password, salt, cost), (error, key) => {
                if (error) reject(error)
                else resolve(void keys.set(name, key))
              })
            }),
        ),
      )
    }, options)
  }
}
