import {isSomebodySignedIn} from '@/auth/AuthProvider'
import {isPendingAuthRedirect} from '@/platform/pendingAuthRedirect'

/** What a signed-in user connects in the settings leads back to them, and they are open already. */
export const redirectSystemPath = ({path}: {path: string}): string =>
  isPendingAuthRedirect(path) && isSomebodySignedIn() ? '' : path
