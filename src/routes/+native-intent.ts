import {isSomebodySignedIn} from '@/auth/AuthProvider'
import {isAwaitedReturn} from '@/platform/awaitedReturn'

/** What a signed-in user connects in the settings leads back to them, and they are open already. */
export const redirectSystemPath = ({path}: {path: string}): string =>
  isAwaitedReturn(path) && isSomebodySignedIn() ? '' : path
