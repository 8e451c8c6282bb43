import type {UserProfile} from '@/auth/types'
import {settingsCopy} from '../copy'

const SIGN_IN_METHODS = ['google', 'apple', 'telegram', 'email'] as const
export type SignInMethodId = (typeof SIGN_IN_METHODS)[number]

export interface SignInMethod {
  id: SignInMethodId
  title: string
  connected: boolean
  /** The user's ID or email address at the provider. */
  account: string
  /** The only connected method, which can't be disconnected. */
  isLast: boolean
}

/**
 * Returns all four sign-in methods in display order. Other linked providers, such as the Telegram
 * bot, can't be used to sign in.
 */
export function listSignInMethods(user: UserProfile | null): SignInMethod[] {
  const {providers, values} = settingsCopy
  const entryOf = (id: SignInMethodId) => user?.authProviders?.find(({provider}) => provider === id)
  const count = SIGN_IN_METHODS.filter(entryOf).length
  return SIGN_IN_METHODS.map(id => {
    const entry = entryOf(id)
    return {
      id,
      title: providers[id === 'email' ? 'emailPassword' : id],
      connected: entry !== undefined,
      account: entry?.providerUserId || user?.email || values.empty,
      isLast: entry !== undefined && count <= 1,
    }
  })
}
