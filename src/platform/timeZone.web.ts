import type {ReloadOnTimeZoneChange} from './types'

/** Not needed in browsers, whose dates follow the system's time zone. */
export const reloadOnTimeZoneChange: ReloadOnTimeZoneChange = () => () => {}
