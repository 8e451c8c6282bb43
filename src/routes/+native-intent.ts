import {isSomebodySignedIn} from '@/auth/AuthProvider'
import {isPendingAuthRedirect} from '@/platform/pendingAuthRedirect'

/** Ignores the link that ends connecting an account in the settings: the settings are still open. */
export const redirectSystemPath = ({path}: {path: string}): string =>
  isPendingAuthRedirect(path) && isSomebodySignedIn() ? '' : path
