import {generatePassword, getPasswordValidationReason} from './password'

test.each([
  ['seven characters', 'abc1234', 'too_short'],
  ['letters alone', 'abcdefgh', 'missing_digit'],
  ['digits and signs alone', '1234567!', 'missing_letter'],
  ['Cyrillic letters count', 'пароль12', null],
])('%s', (_situation, password, reason) => {
  expect(getPasswordValidationReason(password)).toBe(reason)
})

test('a generated password is valid and has no ambiguous characters', () => {
  let seed = 1
  const bytes = (count: number) =>
    Uint8Array.from({length: count}, () => (seed = (seed * 73) % 251))
  for (let i = 0; i < 50; i++) {
    const password = generatePassword(bytes)
    expect(password).toHaveLength(16)
    expect(getPasswordValidationReason(password)).toBeNull()
    expect(password).toMatch(/[a-z]/)
    expect(password).toMatch(/[A-Z]/)
    expect(password).toMatch(/[!@#$%&*?]/)
    expect(password).not.toMatch(/[lIO01]/)
  }
})
