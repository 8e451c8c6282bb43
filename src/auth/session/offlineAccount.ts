import type {KeyValueStore} from '@/platform/types'
import {OFFLINE_ACCOUNT_KEY, accountCredentialBinding} from '../pin/pinRecord'
import type {UserProfile} from '../types'
import {type Tokens, readUserProfile} from './record'

const bindingOf = ({accessToken, deviceSessionToken}: Tokens) =>
  accountCredentialBinding(accessToken, deviceSessionToken)

/** Returns the stored account if it was stored with the same tokens. */
export function readOfflineAccount(text: string | null, tokens: Tokens): UserProfile | null {
  if (!text) return null
  try {
    const account = JSON.parse(text) as {user?: unknown; binding?: unknown} | null
    const binding = bindingOf(tokens)
    return binding !== null && account?.binding === binding ? readUserProfile(account.user) : null
  } catch {
    return null
  }
}

/** Stores the last user record, so that the app can start offline. */
export function createOfflineAccountStorage(keyValueStore: KeyValueStore) {
  async function write(user: UserProfile | null, tokens: Tokens): Promise<void> {
    const binding = bindingOf(tokens)
    if (user?.id && binding)
      await keyValueStore.setItem(OFFLINE_ACCOUNT_KEY, JSON.stringify({user, binding}))
    else await keyValueStore.removeItem(OFFLINE_ACCOUNT_KEY)
  }

  const read = async (tokens: Tokens) =>
    readOfflineAccount(await keyValueStore.getItem(OFFLINE_ACCOUNT_KEY), tokens)

  return {
    read,
    write,
    /** Binds the stored account to the user's new tokens. */
    async move(from: Tokens, to: Tokens): Promise<void> {
      const user = await read(from)
      if (user) await write(user, to)
    },
  }
}
