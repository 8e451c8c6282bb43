import {scryptSync, timingSafeEqual} from 'node:crypto'

interface Cost {
  N: number
  r: number
  p: number
}

const usualCost: Cost = {N: 2 ** 15, r: 8, p: 3}
const cheapCost: Cost = {N: 2, r: 1, p: 1}

const KEY_LENGTH = 32
const MEMORY_LIMIT = 128 * 1024 * 1024

const derive = (password: string, salt: Uint8Array, cost: Cost) =>
  scryptSync(password.normalize('NFKC'), salt, KEY_LENGTH, {...cost, maxmem: MEMORY_LIMIT})

/**
 * No password fits it. Checked where there is no account, so that the time of a refusal doesn't tell who
 * has one.
 */
export const nobodysHash = (isCheap = false) => {
  const {N, r, p} = isCheap ? cheapCost : usualCost
  const [salt, key] = [16, KEY_LENGTH].map(length => Buffer.alloc(length).toString('base64'))
  return [N, r, p, salt, key].join('$')
}

/** "N$r$p$salt$key": a hash made at another cost stays readable. */
export function hashPassword(
  password: string,
  randomBytes: (count: number) => Uint8Array,
  isCheap = false,
) {
  const cost = isCheap ? cheapCost : usualCost
  const salt = Buffer.from(randomBytes(16))
  const key = derive(password, salt, cost)
  return [cost.N, cost.r, cost.p, salt.toString('base64'), key.toString('base64')].join('$')
}

export function isPassword(password: string, hash: string) {
  const [N, r, p, salt = '', key = ''] = hash.split('$')
  const expected = Buffer.from(key, 'base64')
  const given = derive(password, Buffer.from(salt, 'base64'), {
    N: Number(N),
    r: Number(r),
    p: Number(p),
  })
  return timingSafeEqual(given, expected)
}
