import {randomBytes as systemRandomBytes, scrypt, scryptSync, timingSafeEqual} from 'node:crypto'
import {serviceError} from '../serviceError'
import type {Passwords, ServiceOptions, RunSlowWork} from '../types'

interface Cost {
  N: number
  r: number
  p: number
}

const defaultCost: Cost = {N: 2 ** 15, r: 8, p: 3}
const cheapCost: Cost = {N: 2, r: 1, p: 1}

const KEY_LENGTH = 32
const MEMORY_LIMIT = 128 * 1024 * 1024
/** Node runs scrypt on its four pool threads, which file access and DNS need, too, so one is left free. */
const MAX_RUNNING = 3
/** Further sign-ins would wait too long, so they are refused. */
const MAX_WAITING = 150

const scryptArguments = (password: string, salt: Uint8Array, cost: Cost) =>
  [password.normalize('NFKC'), salt, KEY_LENGTH, {...cost, maxmem: MEMORY_LIMIT}] as const

/** Runs at most MAX_RUNNING jobs at a time, across all requests. */
function createConcurrencyLimiter() {
  const waiting: (() => void)[] = []
  let running = 0
  return async <Result>(work: () => Promise<Result>, hasPriority: boolean) => {
    if (waiting.length >= MAX_WAITING && !hasPriority)
      throw serviceError(503, 'Too many sign-ins at once', 'BUSY')
    if (running >= MAX_RUNNING)
      await new Promise<void>(resolve => {
        if (hasPriority) waiting.unshift(resolve)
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

/** Hashes have the form "N$r$p$salt$key", so those made with another cost can still be verified. */
export function createPasswords({
  randomBytes,
  hasCheapPasswordHashes,
}: Pick<ServiceOptions, 'randomBytes' | 'hasCheapPasswordHashes'>) {
  const limitConcurrency = createConcurrencyLimiter()
  const hashCost = hasCheapPasswordHashes ? cheapCost : defaultCost

  return (runSlowWork: RunSlowWork): Passwords => {
    const derive = (password: string, salt: Uint8Array, cost: Cost, hasPriority = false) => {
      const input = scryptArguments(password, salt, cost)
      return runSlowWork(JSON.stringify([password, Buffer.from(salt).toString('base64'), cost]), {
        runSync: () => scryptSync(...input),
        runAsync: () =>
          limitConcurrency(
            () =>
              new Promise<Buffer>((resolve, reject) => {
                scrypt(...input, (error, key) => (error ? reject(error) : resolve(key)))
              }),
            hasPriority,
          ),
      })
    }
    const newSalt = () => Buffer.from(randomBytes(16))
    return {
      hash(password) {
        const salt = runSlowWork('salt', {runSync: newSalt, runAsync: async () => newSalt()})
        const key = derive(password, salt, hashCost)
        const {N, r, p} = hashCost
        return [N, r, p, salt.toString('base64'), key.toString('base64')].join('$')
      },
      verify(password, hash, {hasPriority} = {hasPriority: false}) {
        const [N, r, p, salt = '', key = ''] = hash?.split('$') ?? []
        const cost = hash === null ? hashCost : {N: Number(N), r: Number(r), p: Number(p)}
        const actual = derive(password, Buffer.from(salt, 'base64'), cost, hasPriority)
        const expected = hash === null ? systemRandomBytes(KEY_LENGTH) : Buffer.from(key, 'base64')
        return timingSafeEqual(actual, expected)
      },
    }
  }
}
