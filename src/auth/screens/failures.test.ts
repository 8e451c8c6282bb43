import {ApiError} from '../api/errors'
import {getConfirmationErrorStatus} from './confirmation'
import {
  getSignInErrorCode,
  getRegistrationFailureReason,
  isUnverifiedEmailError,
} from './signInForm'

test.each([
  ['an unverified address, in any letter case', new ApiError(401, 'Email Not VERIFIED'), true],
  ['a wrong password', new ApiError(401, 'Wrong password'), false],
  ['another status', new ApiError(403, 'not verified'), false],
  ['no connection', new Error('not verified'), false],
])('unverified email, sign-in fails with %s', (_situation, error, expected) => {
  expect(isUnverifiedEmailError(error)).toBe(expected)
})

test.each([
  [
    'a used token counts as confirmed whatever its status',
    new ApiError(400, 'Already confirmed'),
    'already',
  ],
  [
    'an address of another account',
    new ApiError(409, 'Taken already', {message: 'Taken already', code: 'ADDRESS_TAKEN'}),
    'error',
  ],
  ['an unknown token', new ApiError(404, 'Not found'), 'invalid'],
  ['the service is down', new ApiError(500, 'Oops'), 'error'],
  ['no connection', new TypeError('Failed to fetch'), 'error'],
])('email verification fails with %s', (_situation, error, status) => {
  expect(getConfirmationErrorStatus(error)).toBe(status)
})

test.each([
  [new ApiError(503, ''), 'server_error'],
  [new ApiError(409, ''), 'request_rejected'],
  [new TypeError('Failed to fetch'), 'network_or_unknown'],
])('registration fails with %s', (error, reason) => {
  expect(getRegistrationFailureReason(error)).toBe(reason)
})

test.each([
  ['a wrong password', new ApiError(401, '', {message: 'Wrong password'}), 'loginFailed'],
  ['too many attempts', new ApiError(429, '', {message: 'Slow down'}), 'tooManyTries'],
  ['no connection', new TypeError('Failed to fetch'), 'noAnswer'],
  [
    'a device that can’t store the session',
    new Error('The session could not be stored'),
    'notStored',
  ],
  ['an internal error of the service', new ApiError(500, '', {message: 'Oops'}), 'outOfOrder'],
])('sign-in error for %s', (_situation, error, fault) => {
  expect(getSignInErrorCode(error)).toBe(fault)
})
