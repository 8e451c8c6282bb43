import type {FollowTimeZone} from './types'

/** A browser's dates follow by themselves. */
export const followTimeZone: FollowTimeZone = () => () => {}
