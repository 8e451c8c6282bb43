/**
 * Short-lived signed access tokens. Their secret is created at the first start and stored in the database.
 */
import {createHash, createHmac, timingSafeEqual} from 'node:crypto'
import type {DatabaseSync} from 'node:sqlite'

export interface AccessClaims {
  /** The user ID. */
  sub: string
  /** The device session's ID. */
  sid: string
  /** Number of the session's token pair. The use of a new pair revokes the previous one. */
  gen: number
  /** Seconds since the epoch. */
  iat: number
  exp: number
  jti: string
}

const schema = `
  CREATE TABLE IF NOT EXISTS service_secrets (name TEXT PRIMARY KEY, value BLOB NOT NULL);
`

const header = base64Url(JSON.stringify({alg: 'HS256', typ: 'JWT'}))

function base64Url(value: string | Uint8Array) {
  return Buffer.from(value).toString('base64url')
}

export const randomToken = (randomBytes: (count: number) => Uint8Array) =>
  base64Url(randomBytes(32))

/** Device session tokens and codes are looked up, not verified, so only their digest is stored. */
export const hashToken = (token: string) => createHash('sha256').update(token).digest('hex')

export function createAccessTokens(
  db: DatabaseSync,
  randomBytes: (count: number) => Uint8Array,
  now: () => number,
) {
  db.exec(schema)
  db.prepare('INSERT OR IGNORE INTO service_secrets (name, value) VALUES (?, ?)').run(
    'access-token',
    randomBytes(32),
  )
  const row = db.prepare('SELECT value FROM service_secrets WHERE name = ?').get('access-token')
  const secret = row!.value as Uint8Array
  const signature = (content: string) => createHmac('sha256', secret).update(content).digest()

  return {
    sign(claims: Omit<AccessClaims, 'iat' | 'exp'>, lifetimeMs: number) {
      const iat = Math.floor(now() / 1000)
      const exp = Math.floor((now() + lifetimeMs) / 1000)
      const content = `${header}.${base64Url(JSON.stringify({...claims, iat, exp}))}`
      return `${content}.${base64Url(signature(content))}`
    },
    /** Returns the claims if the signature is valid and the token hasn't expired (unless `allowExpired`). */
    read(token: string, {allowExpired = false} = {}): AccessClaims | undefined {
      const end = token.lastIndexOf('.')
      const content = token.slice(0, end)
      const given = Buffer.from(token.slice(end + 1), 'base64url')
      const expected = signature(content)
      if (given.length !== expected.length || !timingSafeEqual(given, expected)) return undefined
      const claims = JSON.parse(
        Buffer.from(content.split('.')[1] ?? '', 'base64url').toString(),
      ) as AccessClaims
      return allowExpired || claims.exp * 1000 > now() ? claims : undefined
    },
  }
}
