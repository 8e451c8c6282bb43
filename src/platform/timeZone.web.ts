import type {ReloadOnTimeZoneChange} from './types'

/** A browser's dates follow by themselves. */
export const reloadOnTimeZoneChange: ReloadOnTimeZoneChange = () => () => {}
