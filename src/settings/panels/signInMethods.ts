import type {UserProfile} from '@/auth/types'
import {settingsCopy} from '../copy'

const SIGN_IN_METHODS = ['google', 'apple', 'telegram', 'email'] as const
export type SignInMethodId = (typeof SIGN_IN_METHODS)[number]

export interface SignInMethod {
  id: SignInMethodId
  title: string
  connected: boolean
  /** Under which the provider knows the user. */
  account: string
  /** Without it nobody could sign in to the account any more. */
  isLast: boolean
}

/** All four, in their order. Other providers, such as a bot, are no way in. */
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
