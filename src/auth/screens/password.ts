import {authCopy} from './copy'

export type PasswordErrorCode = 'too_short' | 'missing_letter' | 'missing_digit'

const MIN_LENGTH = 8
const GENERATED_LENGTH = 16

/** Without characters that look alike, such as "l" and "1". */
const CHARACTER_CLASSES = [
  'abcdefghijkmnopqrstuvwxyz',
  'ABCDEFGHJKLMNPQRSTUVWXYZ',
  '23456789',
  '!@#$%&*?',
]

export function getPasswordValidationReason(password: string): PasswordErrorCode | null {
  if (password.length < MIN_LENGTH) return 'too_short'
  if (!/[a-zа-яё]/i.test(password)) return 'missing_letter'
  if (!/[0-9]/.test(password)) return 'missing_digit'
  return null
}

export function getPasswordValidationMessage(password: string): string | null {
  const reason = getPasswordValidationReason(password)
  return reason && authCopy.errors[reason]
}

export function generatePassword(randomBytes: (count: number) => Uint8Array): string {
  const randomIndex = (below: number) => {
    const bytes = randomBytes(4)
    return new DataView(bytes.buffer, bytes.byteOffset, 4).getUint32(0) % below
  }
  const pickCharacter = (characters: string) => characters[randomIndex(characters.length)]!

  const password = CHARACTER_CLASSES.map(pickCharacter)
  const alphabet = CHARACTER_CLASSES.join('')
  while (password.length < GENERATED_LENGTH) password.push(pickCharacter(alphabet))
  for (let i = password.length - 1; i > 0; i--) {
    const j = randomIndex(i + 1)
    ;[password[i], password[j]] = [password[j]!, password[i]!]
  }
  return password.join('')
}
