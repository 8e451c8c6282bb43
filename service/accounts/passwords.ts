import {randomBytes as anyBytes, scrypt, scryptSync, timingSafeEqual} from 'node:crypto'
import {serviceError} from '../serviceError'
import type {Passwords, ServiceOptions, RunSlowWork} from '../types'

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

const inputOf = (password: string, salt: Uint8Array, cost: Cost) =>
  [password.normalize('NFKC'), salt, KEY_LENGTH, {...cost, maxmem: MEMORY_LIMIT}] as const

/** A few at a time, whichever requests they are for. */
function createConcurrencyLimiter() {
  const waiting: (() => void)[] = []
  let running = 0
  return async <Result>(work: () => Promise<Result>, goesFirst: boolean) => {
    if (waiting.length >= MOST_WAITING && !goesFirst)
      throw serviceError(503, 'Too many sign-ins at once', 'BUSY')
    if (running >= DERIVED_AT_ONCE)
      await new Promise<void>(resolve => {
        if (goesFirst) waiting.unshift(resolve)
        else waiting.push(resolve)
      })
    else running += 1
    try {
      return await work()
    } finally {
      const next = waiting.shift()
      if (next) next()
      else running -= 1
    }
  }
}

/** A hash reads "N$r$p$salt$key": one made at another cost stays readable. */
export function createPasswords({
  randomBytes,
  hasCheapPasswordHashes,
}: Pick<ServiceOptions, 'randomBytes' | 'hasCheapPasswordHashes'>) {
  const inTurn = createConcurrencyLimiter()
  const usual = hasCheapPasswordHashes ? cheapCost : usualCost

  return (slowly: RunSlowWork): Passwords => {
    const derive = (password: string, salt: Uint8Array, cost: Cost, goesFirst = false) => {
      const input = inputOf(password, salt, cost)
      return slowly(JSON.stringify([password, Buffer.from(salt).toString('base64'), cost]), {
        runSync: () => scryptSync(...input),
        runAsync: () =>
          inTurn(
            () =>
              new Promise<Buffer>((resolve, reject) => {
                scrypt(...input, (error, key) => (error ? reject(error) : resolve(key)))
              }),
            goesFirst,
          ),
      })
    }
    const newSalt = () => Buffer.from(randomBytes(16))
    return {
      hash(password) {
        const salt = slowly('salt', {runSync: newSalt, runAsync: async () => newSalt()})
        const key = derive(password, salt, usual)
        const {N, r, p} = usual
        return [N, r, p, salt.toString('base64'), key.toString('base64')].join('$')
      },
      verify(password, hash, {goesFirst} = {goesFirst: false}) {
        const [N, r, p, salt = '', key = ''] = hash?.split('$') ?? []
        const cost = hash === null ? usual : {N: Number(N), r: Number(r), p: Number(p)}
        const given = derive(password, Buffer.from(salt, 'base64'), cost, goesFirst)
        const expected = hash === null ? anyBytes(KEY_LENGTH) : Buffer.from(key, 'base64')
        return timingSafeEqual(given, expected)
      },
    }
  }
}
