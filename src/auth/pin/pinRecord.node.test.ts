/*
 * Tests the stored PIN record: checking a PIN, counting failures, cooldowns, parsing and the
 * binding to an account. Times are passed in or come from a clock that the test moves, so no test
 * waits for a real cooldown. Most checks work on plain records; the clock test goes through
 * storage, because the limited cooldown must be saved there.
 */
import {createDeviceClock, createMemoryStore} from '../../../testing/sessionDevice'
import {
  accountCredentialBinding,
  createLocalPin,
  createPinStorage,
  nextPinFailure,
  readPinRecord,
  verifyLocalPin,
} from './pinRecord'

/**
 * Must be 16 bytes long, or `createLocalPin` rejects it. A fixed salt makes the records
 * repeatable.
 */
const SALT = new Uint8Array(16).fill(7)
const NOW = 1_000_000
const record = () => createLocalPin('1234', 'anna', SALT)

test('failures cause a cooldown from the fifth on and require a sign-in after the tenth', async () => {
  let current = await record()
  const waits: number[] = []
  // Jumps to the moment the cooldown ends, which is already allowed because only a later `retryAt`
  // blocks. Without a cooldown `retryAt` is 0 and the time stays the same.
  for (let now = NOW; current.failures < 10; now = current.retryAt || now) {
    const {valid, record: next} = await verifyLocalPin(current, '9999', 'anna', now)
    expect(valid).toBe(false)
    waits.push(next.retryAt && next.retryAt - now)
    current = next
  }
  // The wait doubles from 30 s at the fifth failure. The ninth would give 480 s and is cut to 300
  // s.
  expect(waits.map(wait => wait / 1000)).toEqual([0, 0, 0, 0, 30, 60, 120, 240, 300, 300])
  // The last cooldown is long over at this time and the PIN is right, so only the failure count
  // can cause the rejection.
  await expect(verifyLocalPin(current, '1234', 'anna', NOW * 10)).rejects.toThrow(
    'LOCAL_PIN_REAUTH_REQUIRED',
  )
})

test('the right PIN clears failures and cooldown; another account is rejected', async () => {
  const failed = {...(await record()), ...nextPinFailure(6, NOW)}
  await expect(verifyLocalPin(failed, '1234', 'anna', NOW)).rejects.toThrow('LOCAL_PIN_COOLDOWN')
  // The cooldown is still running here too, but the account is checked first.
  await expect(verifyLocalPin(failed, '1234', 'boris', NOW)).rejects.toThrow(
    'LOCAL_PIN_ACCOUNT_MISMATCH',
  )
  expect(await verifyLocalPin(failed, '1234', 'anna', failed.retryAt)).toMatchObject({
    valid: true,
    record: {failures: 0, retryAt: 0},
  })
})

test.each(['123', '1234567', '12a4', '1234\n'])('%j is not a valid PIN', async pin => {
  await expect(createLocalPin(pin, 'anna', SALT)).rejects.toThrow('LOCAL_PIN_INVALID')
})

test('a stored record with any invalid field is ignored', async () => {
  const good = await record()
  expect(readPinRecord(JSON.stringify(good))).toEqual(good)
  const broken = [
    {version: 3},
    {userId: ''},
    {salt: good.salt.toUpperCase().replace('0', 'A')},
    {failures: -1},
    {failures: 1.5},
    {retryAt: null},
  ]
  // One field is changed at a time, so each check must reject the record by itself.
  for (const change of broken)
    expect(readPinRecord(JSON.stringify({...good, ...change}))).toBeNull()
  expect(['', '{', 'null', '7'].map(readPinRecord)).toEqual([null, null, null, null])
})

test('setting the clock back never extends the cooldown beyond five minutes', async () => {
  const clock = createDeviceClock()
  const store = createMemoryStore()
  const bytes = {randomUUID: () => '', randomBytes: () => SALT}
  const pins = createPinStorage(store, bytes, clock)
  await pins.enrollLocalPin('1234', 'anna')
  await pins.saveLocalPin({...(await record()), ...nextPinFailure(5, clock.now())})
  clock.set(clock.now() - 24 * 60 * 60_000)
  // The saved `retryAt` is now 24 hours and 30 seconds ahead, and reading it cuts this to 300
  // seconds.
  expect(await pins.getLocalPin()).toMatchObject({failures: 5, retryAt: clock.now() + 300_000})
  await clock.advance(300_000)
  expect(
    await verifyLocalPin((await pins.getLocalPin())!, '1234', 'anna', clock.now()),
  ).toMatchObject({valid: true})
})

test('the account is bound to the device session token, or else to the access token', () => {
  const hash = 'ba7816bf8f01cfea414140de5dae2223b00361a396177a9cb410ff61f20015ad'
  // Both calls hash "abc": the device session token takes precedence over "other".
  expect(accountCredentialBinding('abc', null)).toBe(hash)
  expect(accountCredentialBinding('other', 'abc')).toBe(hash)
  expect(accountCredentialBinding('', '')).toBeNull()
})
