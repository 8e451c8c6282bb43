import {keyValueStore} from '@/platform/keyValue'
import type {KeyValueStore} from '@/platform/types'

const REDIRECT_KEY = 'tandeo.mobile.auth.pending_post_auth_redirect'

export const isUnder = (path: string, root: string) => path === root || path.startsWith(`${root}/`)

/** Pages that work without signing in. The session never redirects away from them. */
export const isPublicRoute = (path: string): boolean =>
  ['/book', '/invite', '/invites'].some(root => isUnder(path, root))

/** Returns whether the path is part of signing in. */
export const isAuthRoute = (path: string): boolean =>
  isUnder(path, '/auth') || path === '/auth-callback' || path === '/verify-email'

/** Returns a path inside the app, or null for any other URL. */
export function normalizePostAuthRedirect(value: string | null | undefined): string | null {
  const path = value?.trim() ?? ''
  return path.startsWith('/') && !path.startsWith('//') && !path.includes('://') ? path : null
}

/** Saves the path to open after the next sign-in or unlock. */
export async function rememberPostAuthRedirect(
  path: string,
  store: KeyValueStore = keyValueStore,
): Promise<void> {
  const accepted = normalizePostAuthRedirect(path)
  if (accepted !== null) await store.setItem(REDIRECT_KEY, accepted)
}

export async function consumePostAuthRedirect(
  store: KeyValueStore = keyValueStore,
): Promise<string | null> {
  const stored = await store.getItem(REDIRECT_KEY)
  await store.removeItem(REDIRECT_KEY)
  return normalizePostAuthRedirect(stored)
}
