/** Tokens for the speech service, and usage reports of its sessions. */
import {randomToken, hashToken} from '../accounts/tokens'
import {serviceError} from '../serviceError'
import {requireAiConsent} from '../records/access'
import {MINUTE} from '../records/time'
import type {RequestContext, ServiceModule} from '../types'
import {objectOrEmpty, isObject, stringOrEmpty} from '../payload'

/** Long enough to open a session. */
const TOKEN_LIFETIME_MS = 2 * MINUTE

const schema = `
  CREATE TABLE IF NOT EXISTS speech_tokens (
    requestId TEXT PRIMARY KEY, digest TEXT UNIQUE,
    userId TEXT NOT NULL REFERENCES users (id) ON DELETE CASCADE, expiresAt INTEGER NOT NULL
  );
  CREATE TABLE IF NOT EXISTS speech_usage (
    requestId TEXT NOT NULL REFERENCES speech_tokens (requestId) ON DELETE CASCADE,
    responseId TEXT, durationSeconds INTEGER NOT NULL, report TEXT NOT NULL, at INTEGER NOT NULL,
    UNIQUE (requestId, responseId)
  );
`

function issueToken(context: RequestContext) {
  requireAiConsent(context)
  const {db, newId, now, randomBytes, userId} = context
  const value = randomToken(randomBytes)
  const requestId = newId()
  db.prepare(
    'INSERT INTO speech_tokens (requestId, digest, userId, expiresAt) VALUES (?, ?, ?, ?)',
  ).run(requestId, hashToken(value), userId, now() + TOKEN_LIFETIME_MS)
  return {value, requestId}
}

/** Called by the speech service to check a token. Each token opens one session. */
function redeemToken({db, now, request}: RequestContext) {
  const {changes} = db
    .prepare('UPDATE speech_tokens SET digest = NULL WHERE digest = ? AND expiresAt > ?')
    .run(hashToken(stringOrEmpty(objectOrEmpty(request.body).token)), now())
  if (changes === 0) throw serviceError(401, 'The token is not valid')
}

const REASONS: readonly unknown[] = ['failed', 'canceled', 'unpriced']

function storeUsageReport({db, now, request, userId}: RequestContext) {
  const report = objectOrEmpty(request.body)
  const {requestId, responseId, model, usage, reason} = report
  const seconds = Number(report.durationSeconds)
  const isResponse =
    stringOrEmpty(responseId) !== '' && stringOrEmpty(model) !== '' && isObject(usage)
  if (!(Number.isInteger(seconds) && seconds >= 0 && (isResponse || REASONS.includes(reason))))
    throw serviceError(400, 'The report is incomplete')
  const isOwn = db
    .prepare('SELECT 1 FROM speech_tokens WHERE requestId = ? AND userId = ?')
    .get(stringOrEmpty(requestId), userId)
  if (!isOwn) throw serviceError(404, 'There is no such session')
  // A retry after a lost reply is ignored.
  db.prepare('INSERT OR IGNORE INTO speech_usage VALUES (?, ?, ?, ?, ?)').run(
    stringOrEmpty(requestId),
    isResponse ? stringOrEmpty(responseId) : null,
    seconds,
    JSON.stringify(report),
    now(),
  )
}

export const speech: ServiceModule = {
  schema,
  routes: [
    {method: 'GET', path: '/audio/realtime-token', handle: issueToken},
    {
      method: 'POST',
      path: '/audio/realtime-token/redeem',
      isPublic: true,
      handle: redeemToken,
    },
    {method: 'POST', path: '/ai-usage/realtime', handle: storeUsageReport},
  ],
}
