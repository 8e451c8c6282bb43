import {isAwaitedReturn} from '@/platform/awaitedReturn'

/** The settings are open already when a page that they opened leads back to them. */
export const redirectSystemPath = ({path}: {path: string}): string =>
  path.includes('settings') && isAwaitedReturn(path) ? '' : path
